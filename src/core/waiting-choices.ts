// What the user has chosen in a message, such as a vote. It goes out until the server has it; till then this device keeps and shows it.
// Only the newest counts, so it may arrive twice. Rows ask for it while they are drawn, so it lies in the small memory.
import { announce } from './announce'
import { app } from './app'
import { serverNow } from './clock'
import { deviceMemory } from './device'
import { S } from './state'
import { toast } from './ui/toast'

interface Choice<Value> extends Made {
  value: Value
}

export interface WaitingChoices<Value> {
  /** What the server hasn't answered yet. */
  of: (id: number) => Choice<Value> | undefined
  /** Keeps a choice until the server has it; a newer one takes an older one's place. */
  choose: (id: number, value: Value) => void
}

/** `payload` is what `event` tells the server. */
export function waitingChoices<Value>(
  name: string,
  event: string,
  payload: (id: number, value: Value) => object,
): WaitingChoices<Value> {
  const place = (): string => `chosen:${name}:${S.me?.id ?? 0}`
  const all = (): Record<number, Choice<Value>> => deviceMemory.json(place()) ?? {}
  /** What this page is sending, by message. */
  const underWay = new Map<number, Choice<Value>>()

  function drawAgain(id: number): void {
    const message = S.messages.find(shown => shown.id === id)
    if (message) app.rerenderMsg(message)
  }

  /** Ends with the server's word, or when a newer choice takes its place. */
  async function tell(id: number, choice: Choice<Value>): Promise<void> {
    underWay.set(id, choice)
    let error: string | undefined = 'offline'
    // Not every server says that it doesn't take it. What went out twice over links that held has arrived.
    for (let silences = 0; error === 'offline' && S.socket && underWay.get(id) === choice;) {
      const link = S.socket.id
      ;({ error } = await app.emitAck(event, { ...payload(id, choice.value), made_at: choice.made_at }))
      if (error === 'offline' && link && S.socket?.id === link && ++silences === 2) error = undefined
    }
    if (underWay.get(id) !== choice) return
    underWay.delete(id)
    if (error === 'offline') return
    const { [id]: waiting, ...others } = all()
    if (waiting?.made_at === choice.made_at) deviceMemory.setJson(place(), others)
    if (error) toast(error === 'forbidden' ? 'واکنش ممکن نیست' : error)
    // A newer choice from another device may stand against this one.
    drawAgain(id)
  }

  const tellAll = (): void => {
    for (const [id, choice] of Object.entries(all())) if (!underWay.has(Number(id))) void tell(Number(id), choice)
  }
  announce({ onLink: link => void link.on('connect', tellAll) })
  return {
    of: id => all()[id],
    choose: (id, value) => {
      const choice = { value, ...madeNow() }
      deviceMemory.setJson(place(), { ...all(), [id]: choice })
      drawAgain(id)
      if (!S.socket?.connected) toast('با وصل شدن اینترنت ثبت می‌شود')
      void tell(id, choice)
    },
  }
}

/** By this the server can tell that the same person has chosen anew on another device since. */
export interface Made {
  /** In seconds by the server's clock: the phone's may be put right before the choice leaves. Old ones lack it, and count as made when they arrive. */
  made_at?: number
}

export function madeNow(): Made {
  return { made_at: Math.floor(serverNow()) }
}
