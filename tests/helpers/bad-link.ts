// A network between two browsers that delays, drops, limits and cuts. Their direct links lead through ports of this machine.
import { createSocket, type Socket } from 'node:dgram'

interface Way {
  kbps: number
  delay: number
  jitter: number
  loss: number
  queue: number
  cut: boolean
  free: number
  last: number
}
interface Signal {
  candidate?: { candidate: string }
  sdp?: { type: string; sdp: string }
}

/** One for each test. People are named as the test likes; each needs a `set` before they call. */
export class BadLink {
  private readonly doors = new Map<string, Promise<Socket>>()
  private readonly owner = new Map<string, number>()
  private readonly dead = new Set<string>()
  private readonly links = new Map<number, { up: Way; down: Way }>()
  private seed = 7

  /** `kbps` 0 is no limit; `queue`, `delay` and `jitter` in milliseconds; `loss` from 0 to 1. It holds for all of a person's calls together. */
  set(person: number, change: Partial<Way>): void {
    const fresh = (): Way => ({ kbps: 0, delay: 20, jitter: 0, loss: 0, queue: 400, cut: false, free: 0, last: 0 })
    const link = this.links.get(person) ?? { up: fresh(), down: fresh() }
    this.links.set(person, link)
    for (const way of [link.up, link.down]) Object.assign(way, change)
  }

  /** Into another network: the old addresses are gone. */
  move(person: number): void {
    for (const [address, owner] of this.owner) if (owner === person) this.dead.add(address)
  }

  /** What somebody tells another of their addresses, with the doors in their place; null for what must not be told. */
  async rewrite<Data extends Signal>(person: number, data: Data): Promise<Data | null> {
    if (data.candidate) {
      const candidate = await this.line(person, data.candidate.candidate)
      return candidate === null ? null : { ...data, candidate: { ...data.candidate, candidate } }
    }
    if (!data.sdp) return data
    const lines = await Promise.all(
      data.sdp.sdp.split('\r\n').map(async line => {
        if (!line.startsWith('a=candidate:')) return line
        const candidate = await this.line(person, line.slice(2))
        return candidate && `a=${candidate}`
      }),
    )
    return { ...data, sdp: { type: data.sdp.type, sdp: lines.filter(line => line !== null).join('\r\n') } }
  }

  async close(): Promise<void> {
    for (const door of this.doors.values()) (await door).close()
  }

  /** The same losses in every run. */
  private chance(): number {
    return (this.seed = (this.seed * 1_664_525 + 1_013_904_223) >>> 0) / 2 ** 32
  }

  /** Milliseconds until a packet is through; below 0 when it is lost. */
  private wait(way: Way, bytes: number): number {
    const now = performance.now()
    if (way.cut || this.chance() < way.loss) return -1
    let at = now
    if (way.kbps) {
      at = Math.max(now, way.free) + ((bytes + 28) * 8) / way.kbps
      if (at - now > way.queue) return -1
      way.free = at
    }
    way.last = Math.max(way.last, at + way.delay + this.chance() * way.jitter)
    return way.last - now
  }

  /** The port that stands for a browser's address. */
  private door(address: string): Promise<Socket> {
    const known = this.doors.get(address)
    if (known) return known
    const opening = new Promise<Socket>(done => {
      const door = createSocket('udp4')
      const [host, port] = address.split(':')
      door.on(
        'message',
        (packet, from) =>
          void this.pass(packet, `${from.address}:${from.port}`, address, back =>
            back.send(packet, Number(port), host),
          ),
      )
      door.bind(0, '127.0.0.1', () => done(door))
    })
    this.doors.set(address, opening)
    return opening
  }

  private async pass(packet: Buffer, from: string, to: string, send: (back: Socket) => void): Promise<void> {
    const [sender, receiver] = [from, to].map(address =>
      this.dead.has(address) ? undefined : this.links.get(this.owner.get(address) ?? -1),
    )
    if (!sender || !receiver) return
    const back = await this.door(from)
    const up = this.wait(sender.up, packet.length)
    if (up < 0) return
    setTimeout(() => {
      const down = this.wait(receiver.down, packet.length)
      if (down >= 0)
        setTimeout(() => {
          try {
            send(back)
          } catch {
            /* the test is over */
          }
        }, down)
    }, up)
  }

  /** Plain addresses only: everything else would lead around the doors. */
  private async line(person: number, candidate: string): Promise<string | null> {
    const fields = candidate.split(' ')
    if (fields[2]?.toLowerCase() !== 'udp' || !/^[\d.]+$/.test(fields[4] ?? '')) return null
    const address = `${fields[4]}:${fields[5]}`
    this.owner.set(address, person)
    fields[4] = '127.0.0.1'
    fields[5] = String((await this.door(address)).address().port)
    return fields.join(' ')
  }
}
