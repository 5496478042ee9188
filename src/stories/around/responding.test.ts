import { beforeEach, expect, test, vi } from 'vitest'
import type { Story, Viewer } from '../types'
import './question-card'
import './responding'
import { steps } from '../steps'
import { keepReplyDraft, replyDraft } from '../viewer/reply-drafts'
import type { SendOutcome, SendPayload } from '../../accounts/types'
import type { Chat } from '../../chats/types'
import { offer, type App } from '../../core/app'
import { valuesOf } from '../../core/device'
import { $ } from '../../core/dom'
import { element, html } from '../../core/markup'

const story = { id: 5, type: 'text' } as Story
let root: HTMLElement, viewer: Viewer, field: HTMLInputElement
let sent: SendPayload[], outcomes: SendOutcome[]

beforeEach(() => {
  root = element(html`
    <div>
      <form class="sv-reply">
        <input id="svReply" value="چه خوب!" />
        <button></button>
      </form>
    </div>
  `)
  document.body.replaceChildren(root)
  field = $<HTMLInputElement>('input', root)!
  viewer = {
    root,
    page: root,
    busy: 0,
    closed: false,
    own: () => false,
    group: () => ({ user: { id: 7 } }),
    story: () => story,
    applyPause: () => undefined,
  } as unknown as Viewer
  sent = []
  offer(others)
})
let made = 0
const others = {
  privateChat: async () => ({ id: 3 }) as Chat,
  newCid: () => `cid${made++}`,
  e2eeSeal: async (_: Chat, text: string) => ({ text }),
  refreshChats: async () => undefined,
  emitSend: async (payload: SendPayload) => {
    sent.push(payload)
    return outcomes.shift()!
  },
  E2EE: {
    supported: () => true,
    importPubKey: async () => ({}),
    encryptFor: async () => ({ body: `sealed${made++}`, keys: [{ payload: 'key' }] }),
  },
} as unknown as Partial<App>

/** The app was killed: its next page has only what lies on the device. */
async function restarted(): Promise<typeof steps> {
  vi.resetModules()
  const next = await import('../../core/app')
  next.offer(others)
  await Promise.all([import('./question-card'), import('./responding')])
  return (await import('../steps')).steps
}
const told = (): string | undefined => $('.toast, .sv-sent')?.textContent

test('a reply whose answer was lost keeps its words and goes again as the same message; the next one is a new one', async () => {
  outcomes = [{ retry: true }, { ok: true, res: {} }, { ok: true, res: {} }]
  keepReplyDraft(5, field.value)
  const sending = steps.sendReply(viewer)
  const busy = (): boolean => $('button', root)!.matches('[aria-busy="true"]')
  expect(busy(), 'on a slow link one sees that it is on its way').toBe(true)
  await sending
  expect(busy()).toBe(false)
  expect([field.value, told()]).toEqual(['چه خوب!', 'ارسال نشد'])
  const next = await restarted()
  expect(replyDraft(5)).toBe('چه خوب!')
  await Promise.all([next.sendReply(viewer), next.sendReply(viewer)])
  expect([field.value, replyDraft(5), $('.sv-sent')?.textContent]).toEqual(['', '', 'ارسال شد'])
  field.value = 'چه خوب!'
  await next.sendReply(viewer)
  expect(sent.map(({ cid, story_id }) => [cid, story_id])).toEqual([
    ['cid0', 5],
    ['cid0', 5],
    ['cid1', 5],
  ])
  expect(viewer.busy).toBe(0)
  expect(valuesOf(0), 'signing out would tell of it').toEqual([])
})

test('what the server refuses stays in the field, with its reason', async () => {
  outcomes = [{ error: 'این کاربر تو را مسدود کرده' }]
  await steps.sendReply(viewer)
  expect([field.value, told()]).toEqual(['چه خوب!', 'این کاربر تو را مسدود کرده'])
})

test("a reaction that never arrived isn't shown as given", async () => {
  root.append(
    element(html`
      <button data-emoji="🔥"></button>
    `),
  )
  const pressed = (): string | null | undefined => $('[data-emoji]', root)?.getAttribute('aria-pressed')
  vi.stubGlobal('fetch', async () => {
    throw new TypeError('Failed to fetch')
  })
  const reacting = steps.react(viewer, '🔥')
  expect(pressed()).toBe('true')
  await reacting
  expect([pressed(), story.my_emoji, told()]).toEqual(['false', undefined, 'ارسال واکنش ناموفق بود'])
})

test('a vote that nobody answers may have arrived: one more tap is asked for, and shows it', async () => {
  const asked = vi.fn<() => Promise<Response>>().mockRejectedValue(new TypeError('Failed to fetch'))
  vi.stubGlobal('fetch', asked)
  story.elements = [{ t: 'poll', q: 'چای؟', o: ['آره', 'نه'], x: 0.5, y: 0.5 }]
  await steps.vote(viewer, 0, 1)
  expect([story.polls, told()]).toEqual([undefined, 'جوابی از سرور نیامد — برای ثبتِ رأی دوباره بزن'])
  asked.mockResolvedValue(Response.json({ polls: { 0: { counts: [0, 1], mine: 1 } } }))
  await steps.vote(viewer, 0, 1)
  expect(story.polls![0]!.mine).toBe(1)
})

test('the answer to a question stands there again after its card was closed or the app killed, and leaves as the same', async () => {
  story.elements = [{ t: 'question', q: 'از من بپرس', c: 0, x: 0.5, y: 0.5 }]
  const answer = (): HTMLTextAreaElement => $<HTMLTextAreaElement>('.sv-ask textarea', root)!
  const send = (): HTMLButtonElement => $<HTMLButtonElement>('.sv-ask .main', root)!
  const left: unknown[] = []
  vi.stubGlobal('fetch', async (path: string, { body }: RequestInit) => {
    if (!path.endsWith('/answer')) return Response.json({ pub: 'key' })
    // Stored, but the first yes is lost.
    if (left.push(body) === 1) throw new TypeError('Failed to fetch')
    return Response.json({})
  })
  steps.askSheet(viewer, 0)
  answer().value = 'کوهنوردی'
  answer().dispatchEvent(new Event('input'))
  $('.sv-ask', root)!.remove()
  steps.askSheet(viewer, 0)
  expect([answer().value, send().disabled]).toEqual(['کوهنوردی', false])
  send().click()
  await vi.waitFor(() => expect(told()).toBeTruthy())
  $('.sv-ask', root)!.remove()
  ;(await restarted()).askSheet(viewer, 0)
  expect(answer().value).toBe('کوهنوردی')
  send().click()
  await vi.waitFor(() => expect($('.sv-sent')?.textContent).toBe('جوابت رفت'))
  expect(left).toHaveLength(2)
  expect(left[1]).toBe(left[0])
})
