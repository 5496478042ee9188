// What people do in the storm: each action with its weight, and the pages on which they do it.
import type { BrowserContext, Page } from '@playwright/test'
import type { App } from '../../src/core/app'
import type { S } from '../../src/core/state'

/**
 * Exists only in the page, so it may be used only inside functions that are evaluated there.
 */
declare const vesk: { app: App; S: typeof S }

/**
 * Skips the first argument after the script: `x 42 5` gives seed '42' and 5 minutes. Both stay
 * strings, and the seed must be a numeral, because Dice reckons with it.
 */
export const [seed = String(Date.now() % 1e6), minutes = '10'] = process.argv.slice(3)

/** The same numbers for the same seed. Each tab has its own, so that none changes what another one does. */
export class Dice {
  private state: number
  constructor(stream: number) {
    // The step between streams is larger than any default seed, so two runs with such seeds don't
    // begin different tabs at the same number.
    this.state = Number(seed) + stream * 1_000_003
  }
  /**
   * Gives a whole number from 0 to `count - 1`. The state moves on by a fixed step and wraps at 32
   * bits; the mixed result becomes a fraction below 1, so 0.75 with a count of 4 gives 3. Each
   * call uses up one number, so an added or dropped call shifts all later choices of that tab.
   */
  below(count: number): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * count)
  }
  oneOf<T>(list: readonly T[]): T {
    // An empty list gives undefined, whatever the type says.
    return list[this.below(list.length)]!
  }
}

export interface Tab {
  name: string
  username: string
  /** Somebody who comes into the group and goes. */
  guest: number
  context: BrowserContext
  /**
   * Not constant: `kill` puts a new page here, so read it from the tab each time.
   */
  page: Page
  dice: Dice
}
/** What was written. Its number tells the order. */
export interface Said {
  /**
   * Files stand under a name of their own, such as `a files` for tab `a`, apart from the texts of
   * that tab.
   */
  tab: string
  chat: number
  words: string
  /**
   * Set only after the deletion has come back without an error.
   */
  gone?: boolean
  /**
   * Set before a change is tried and not taken back, since the page may vanish halfway.
   */
  unsure?: boolean
}
export const said: Said[] = []
export const faults: string[] = []
/**
 * Notes the fault and lets the storm go on, instead of throwing.
 */
export const fault = (words: string): void => {
  faults.push(words)
  console.log(`✗ ${words}`)
}

/**
 * Opens a page in a context that already exists, so cookies and storage outlast a killed page. The
 * scripts added here belong to this one page and work from its next navigation on, which is left
 * to the caller. The tab that was passed in isn't changed.
 */
export async function openTab(tab: Omit<Tab, 'page'>): Promise<Tab> {
  const { context, name } = tab
  const page = await context.newPage()
  // A busy machine takes its time.
  page.setDefaultTimeout(300_000)
  page.on('pageerror', error => fault(`${name}: ${error.message}`))
  // The compiler marks named functions with a helper that the page hasn't got.
  await page.addInitScript('globalThis.__name = named => named')
  // Playwright sends the function's source into the page, so it can use nothing from this module
  // except types.
  await page.addInitScript(watchReceipts)
  return { ...tab, page }
}

export interface Receipt {
  chat: number
  upTo: number
  /**
   * The highest mark known before this one: the larger of the chat's own and the one already sent.
   */
  before: number
  drawn: number[]
}

/** Each reading is held against what was on the screen at that moment, and against what the same person had read before. */
function watchReceipts(): void {
  localStorage.setItem('contacts_synced', '1')
  // `hide` sets the global that is read here. A fresh document hasn't got it and so counts as
  // visible, even after a reload of a hidden tab.
  Object.defineProperty(document, 'hidden', { get: () => !!Reflect.get(globalThis, 'hidden') })
  const receipts: Receipt[] = []
  // Fetched before the replacement below, which needs it to do the real work.
  const keep = Reflect.get(Map.prototype, 'set') as (
    this: Map<unknown, unknown>,
    key: unknown,
    value: unknown,
  ) => Map<unknown, unknown>
  Object.assign(globalThis, { receipts })
  // Every Map in the page now passes through here, so the marks can be watched without touching
  // the app. Whatever is noted, the call must end in the real `set` with the same arguments.
  Map.prototype.set = function set(this: Map<unknown, unknown>, chat: unknown, upTo: unknown) {
    // Maps are filled before the app has put `vesk` in place, hence the optional steps.
    const state = (globalThis as unknown as { vesk?: typeof vesk }).vesk?.S
    // Only the open chat counts, because `state.messages` is compared as what is drawn for it.
    if (state && this === state.readSent && state.activeChat?.id === chat) {
      const known = state.chats.find(({ id }) => id === chat)?.last_read_message_id ?? 0
      // Noted before the mark is stored, so `readSent` still holds the older one: with 40 in the
      // chat, 55 sent and 60 now, `before` is 55.
      receipts.push({
        chat: chat as number,
        upTo: upTo as number,
        before: Math.max(known, state.readSent.get(chat as number) ?? 0),
        drawn: state.messages.map(({ id }) => id),
      })
    }
    return keep.call(this, chat, upTo)
  }
}

/**
 * Shared by all tabs of this process, so no two texts are alike and a text alone is enough to find
 * its entry in `said`.
 */
let counter = 0
const words = (dice: Dice): string => `حرف ${++counter} ${'و'.repeat(1 + dice.below(40))}`

/** One of the tab's own texts in the open chat, which is about to change: the page may go before it says that this is kept. */
async function ownText({ page, dice }: Tab): Promise<(Said & { id: number }) | undefined> {
  // The dice stay outside the page and only the list's length is missing, so a large number goes
  // in and the remainder picks. Without own messages the remainder is NaN, and both values come
  // back undefined.
  const [id, text] = await page.evaluate(pick => {
    const own = vesk.S.messages.filter(
      ({ id, sender_id, type }) => id > 0 && sender_id === vesk.S.me!.id && type === 'text',
    )
    const one = own[pick % own.length]
    return [one?.id, one?.text]
  }, dice.below(1000))
  const own = said.find(one => one.words === text)
  // Changes the entry in `said` itself, so the doubt is noted before the caller acts. An edited
  // text no longer matches its entry, so that message isn't picked again.
  return id && own ? Object.assign(own, { id, unsure: true }) : undefined
}

/**
 * The weights add up to 129, so `say` holds 30 parts of 129 and `rename` a single one.
 */
export const ACTIONS: Record<string, [weight: number, act: (tab: Tab) => Promise<unknown>]> = {
  say: [
    30,
    async ({ page, name, dice }) => {
      const text = words(dice)
      const chat = await page.evaluate(
        async ([pick, say]) => {
          // Needs no open chat: any private chat or group may be written to.
          const chats = vesk.S.chats.filter(({ type }) => type === 'private' || type === 'group')
          const one = chats[pick % chats.length]
          return one && (await vesk.app.e2eeSendText(one, say)) ? one.id : 0
        },
        [dice.below(100), text] as const,
      )
      // Reached only if the page lived long enough to answer; a text cut off before that is not in
      // the list.
      if (chat) said.push({ tab: name, chat, words: text })
    },
  ],
  type: [
    15,
    async ({ page, name, dice }) => {
      // In one go: on a busy machine another chat may open between two steps.
      const text = words(dice)
      const chat = await page.evaluate(say => {
        const field = document.querySelector<HTMLTextAreaElement>('#msgInput')
        // `offsetParent` is null while the field isn't displayed, and then nothing is typed.
        if (!vesk.S.activeChat || !field?.offsetParent) return 0
        field.value = say
        // Setting the value from a script fires no event, so the app has to be told.
        field.dispatchEvent(new Event('input', { bubbles: true }))
        document.querySelector<HTMLElement>('#sendBtn')!.click()
        return vesk.S.activeChat.id
      }, text)
      if (chat) said.push({ tab: name, chat, words: text })
    },
  ],
  file: [
    4,
    async ({ page, name, dice }) => {
      const asPhoto = dice.below(2) > 0
      // The words must be found again later: a photo carries them as its caption, a text file as
      // its name.
      const title = asPhoto ? words(dice) : `${words(dice)}.txt`
      const chat = await page.evaluate(
        async ([title, asPhoto]) => {
          const chat = vesk.S.activeChat
          if (!chat) return 0
          const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 200 })
          canvas.getContext('2d')!.fillText(title, 9, 99)
          // `toBlob` may give null; the title then goes out as a text file instead.
          const photo =
            asPhoto &&
            (await new Promise<Blob | null>(resolve => {
              canvas.toBlob(resolve)
            }))
          // Until then an app that is killed can't keep it.
          if (photo)
            await vesk.app.sendFile(new File([photo], 'photo.png', { type: photo.type }), { text: title }, chat)
          else await vesk.app.sendFile(new File([title.repeat(50)], title, { type: 'text/plain' }), {}, chat)
          return chat.id
        },
        [title, asPhoto] as const,
      )
      if (chat) said.push({ tab: `${name} files`, chat, words: title })
    },
  ],
  open: [
    20,
    ({ page, dice }) =>
      page.evaluate(pick => {
        // Not waited for, so that the next action can fall into a chat that is still opening.
        void vesk.app.openChat(vesk.S.chats[pick % vesk.S.chats.length]!.id)
      }, dice.below(100)),
  ],
  leave: [
    6,
    ({ page }) =>
      page.evaluate(() => {
        vesk.app.closeChat()
      }),
  ],
  scroll: [
    12,
    ({ page, dice }) =>
      page.evaluate(
        by => {
          // Lies between -2500 and 1499, so it goes upwards more often than down.
          document.querySelector('#messages')?.scrollBy(0, by)
        },
        dice.below(4000) - 2500,
      ),
  ],
  jump: [
    3,
    ({ page, dice }) =>
      page.evaluate(pick => {
        const messages = vesk.S.messages
        // Three below a loaded id may be a message that isn't loaded.
        if (messages.length) void vesk.app.jumpToMsg(messages[pick % messages.length]!.id - 3)
      }, dice.below(1000)),
  ],
  react: [
    5,
    ({ page, dice }) =>
      page.evaluate(pick => {
        // Only ids above 0 are taken as stored; the server gets this id.
        const stored = vesk.S.messages.filter(({ id }) => id > 0)
        if (stored.length) vesk.S.socket?.emit('reaction:set', { id: stored[pick % stored.length]!.id, emoji: '👍' })
      }, dice.below(1000)),
  ],
  delete: [
    4,
    async tab => {
      const own = await ownText(tab)
      if (!own) return
      await tab.page.evaluate(one => vesk.app.deleteMessages(vesk.S.activeChat!.id, [one], true), own.id)
      // If the page goes during the deletion, this isn't reached and the entry stays merely
      // unsure.
      own.gone = true
    },
  ],
  edit: [
    3,
    async tab => {
      const own = await ownText(tab)
      if (!own) return
      await tab.page.evaluate(
        ([id, text]) =>
          vesk.app.e2eeEditText(
            vesk.S.activeChat!,
            vesk.S.messages.find(one => one.id === id)!,
            text,
          ),
        [own.id, words(tab.dice)] as const,
      )
    },
  ],
  pin: [
    2,
    ({ page, dice }) =>
      page.evaluate(
        ([pick, pinned]) => {
          const stored = vesk.S.messages.filter(({ id }) => id > 0)
          const id = stored[pick % stored.length]?.id
          if (id) vesk.S.socket?.emit('message:pin', { id, pinned, scope: 'all' })
        },
        [dice.below(1000), dice.below(2) > 0] as const,
      ),
  ],
  hide: [
    6,
    ({ page, dice }) =>
      page.evaluate(
        hidden => {
          Object.assign(globalThis, { hidden })
          // The browser itself fires nothing when the getter's answer changes.
          document.dispatchEvent(new Event('visibilitychange', { bubbles: true }))
        },
        dice.below(2) > 0,
      ),
  ],
  /** Read or unread, muted, pinned, archived. */
  mark: [
    6,
    ({ page, dice }) =>
      page.evaluate(
        async ([pick, item]) => {
          const rows = document.querySelectorAll('#chatList > [data-chat]')
          rows[pick % rows.length]?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))
          // To mute a chat asks for how long.
          for (const at of [item, 0]) {
            // Gives the menu time to be drawn before each click. The first click takes entry 0 to
            // 3, the second the first entry of whatever menu is open then; with none open nothing
            // happens.
            await new Promise(resolve => {
              setTimeout(resolve, 300)
            })
            document.querySelector<HTMLElement>(`#ctxOverlay [data-at="${at}"]`)?.click()
          }
        },
        [dice.below(100), dice.below(4)] as const,
      ),
  ],
  rename: [
    1,
    ({ page, dice }) =>
      page.evaluate(
        async name => {
          await fetch('/api/me', {
            method: 'PATCH',
            headers: { 'Content-Type': 'application/json' },
            body: JSON.stringify({ display_name: name, bio: '' }),
          })
        },
        `${dice.oneOf(['آوا', 'بهار', 'کوروش'])} ${dice.below(100)}`,
      ),
  ],
  title: [
    2,
    ({ page, dice }) =>
      page.evaluate(
        async title => {
          // Only a tab whose person owns a group does anything here.
          const group = vesk.S.chats.find(({ my_role, type }) => my_role === 'owner' && type === 'group')
          const form = new FormData()
          form.append('title', title)
          if (group) await fetch(`/api/chats/${group.id}`, { method: 'PATCH', body: form })
        },
        `هر سه ${dice.below(100)}`,
      ),
  ],
  /** Somebody who says nothing comes into the group, or is taken out of it. */
  guest: [
    3,
    ({ page, guest, dice }) =>
      page.evaluate(
        async ([user_id, comes]) => {
          const group = vesk.S.chats.find(({ my_role, type }) => my_role === 'owner' && type === 'group')
          if (!group) return
          // For guest 7, coming is a POST to `members` with the id in the body, and going is a
          // DELETE on `members/7` without one.
          await fetch(`/api/chats/${group.id}/members${comes ? '' : `/${user_id}`}`, {
            method: comes ? 'POST' : 'DELETE',
            headers: { 'Content-Type': 'application/json' },
            ...(comes && { body: JSON.stringify({ user_id }) }),
          })
        },
        [guest, dice.below(2) > 0] as const,
      ),
  ],
  reload: [4, ({ page }) => page.reload({ waitUntil: 'commit' })],
  kill: [
    3,
    async tab => {
      await tab.page.close()
      // Only the page is taken from the new tab, so whoever holds this object goes on with the
      // same dice and name.
      tab.page = (await openTab(tab)).page
      // Doesn't wait for the app, so the next action may meet a page that is still starting.
      await tab.page.goto('/', { waitUntil: 'commit' })
    },
  ],
}
