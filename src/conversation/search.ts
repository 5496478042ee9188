// Looks for words in the open chat and steps through the messages that have them.
import type { Message } from './types'
import { deviceSearchPages, newDeviceSearch, type DeviceSearchState } from './device-search'
import { coverHead, uncoverHead } from './head-cover'
import { jumpToMsg } from './paging'
import { exitSelect } from './selection'
import { clearSearchMarks, markSearchHit } from './search-marks'
import type { Chat } from '../chats/types'
import { app, offer } from '../core/app'
import { $ } from '../core/dom'
import { faNum } from '../core/format'
import { html } from '../core/markup'
import { api } from '../core/net/api'
import { S } from '../core/state'
import { I, MI } from '../core/ui/icons'
import './search.css'

/** One phrase and the messages found for it. Each new phrase gets a new record, and late results for an old one are ignored. */
interface Search {
  chat: Chat
  query: string
  /** The newest first. */
  hits: Message[]
  /** The one that is shown; -1 for none. */
  at: number
  /** Where this device looks by itself: the server can't read the chat, or can't be reached. */
  device?: DeviceSearchState
  /** Runs while more is being looked for. */
  reading?: Promise<void> | undefined
}

let search: Search | undefined

const TYPING_MS = 350
const FOCUS_MS = 30

export function openChatSearch(chat: Chat): void {
  if (S.activeChat?.id !== chat.id) return
  if (S.selectMode) exitSelect()
  closeChatSearch()
  const bar = coverHead(html`
    <div id="chatSearchBar" role="search">
      <button class="icon-button" id="csBack" aria-label="بستن جستجو">${I.back}</button>
      <input
        id="csInput"
        placeholder="جستجو در این گفتگو"
        aria-label="جستجو در این گفتگو"
        enterkeyhint="search"
        autocomplete="off" />
      <span id="csCount" role="status"></span>
      <button class="icon-button" id="csUp" aria-label="نتیجهٔ قدیمی‌تر" disabled>${MI.up}</button>
      <button class="icon-button" id="csDown" aria-label="نتیجهٔ جدیدتر" disabled>${MI.down}</button>
      <div id="csReach" hidden>
        <span></span>
        <button class="button bare small"></button>
      </div>
    </div>
  `)
  if (!bar) return
  $('#chatView')!.classList.add('searching')
  search = { chat, query: '', hits: [], at: -1 }

  const field = $<HTMLInputElement>('#csInput', bar)!
  let typing: ReturnType<typeof setTimeout> | undefined
  const look = (): void => {
    clearTimeout(typing)
    if (bar.isConnected) void find(chat, field.value.trim())
  }
  field.oninput = () => {
    clearTimeout(typing)
    typing = setTimeout(look, TYPING_MS)
  }
  field.onkeydown = event => {
    if (event.key !== 'Enter' || event.isComposing) return
    event.preventDefault()
    if (field.value.trim() !== search?.query) look()
    else void step(event.shiftKey ? -1 : 1)
  }
  $('#csUp', bar)!.onclick = () => void step(1)
  $('#csDown', bar)!.onclick = () => void step(-1)
  $('#csBack', bar)!.onclick = closeChatSearch
  $('#csReach > button', bar)!.onclick = () => {
    const { device } = search!
    device!.halted = !device!.halted
    if (!device!.halted) void read(search!)
    drawCount(search!)
  }
  setTimeout(() => field.focus(), FOCUS_MS)
}

/** False when there was nothing to close. */
export function closeChatSearch(): boolean {
  const bar = $('#chatSearchBar')
  if (!bar) return false
  abandon()
  uncoverHead(bar)
  $('#chatView')?.classList.remove('searching')
  clearSearchMarks()
  return true
}

/** Ends the present search; its reading of the history stops after the current page. */
function abandon(): void {
  if (search?.device) search.device.halted = true
  search = undefined
}

/** Opens the search of any chat. */
export async function chatSearchSheet({ id }: Pick<Chat, 'id'>): Promise<void> {
  if (S.activeChat?.id !== id) await app.openChat(id)
  if (S.activeChat?.id === id) openChatSearch(S.activeChat)
}

/** Takes deleted messages out of the results. */
export function forgetHits(ids: readonly number[]): void {
  if (!search?.hits.some(({ id }) => ids.includes(id))) return
  const shown = search.hits[search.at]
  search.hits = search.hits.filter(({ id }) => !ids.includes(id))
  search.at = Math.min(
    shown && search.hits.includes(shown) ? search.hits.indexOf(shown) : search.at,
    search.hits.length - 1,
  )
  drawCount(search)
}

async function find(chat: Chat, query: string): Promise<void> {
  abandon()
  const mine: Search = (search = { chat, query, hits: [], at: -1 })
  clearSearchMarks()
  if (!query) return drawCount(mine)
  if (!app.E2EE_REQUIRED(chat) && (await askServer(mine))) return
  mine.device = newDeviceSearch()
  // First the messages that are loaded already: without a network the rest takes long.
  await read(mine, 0)
  if (search === mine) await read(mine)
}

/** A channel is searched by the server. While it can't be reached, this device does what it can. */
async function askServer(mine: Search): Promise<boolean> {
  const answer = api<{ messages: Message[] }>(`/chats/${mine.chat.id}/messages?q=${encodeURIComponent(mine.query)}`)
  mine.reading = answer.then(({ messages }) => {
    mine.reading = undefined
    add(mine, messages)
  })
  drawCount(mine)
  return mine.reading.then(
    () => true,
    () => {
      mine.reading = undefined
      return false
    },
  )
}

/** Looks further back; whoever asks for it meanwhile waits for the same reading. */
function read(mine: Search, pages?: number): Promise<void> {
  mine.reading ??= deviceSearchPages(mine.chat, mine.query, mine.device!, pages, () => drawCount(mine)).then(found => {
    mine.reading = undefined
    add(mine, found)
  })
  drawCount(mine)
  return mine.reading
}

function add(mine: Search, found: readonly Message[]): void {
  if (search !== mine) return
  const shown = mine.hits[mine.at]
  mine.hits = [...mine.hits, ...found].sort((a, b) => b.id - a.id)
  if (shown) mine.at = mine.hits.indexOf(shown)
  else if (found.length) return void show(mine, 0)
  drawCount(mine)
}

const hasMore = ({ device }: Search): boolean => !!device && !device.done

/** One hit older, or with -1 one newer. */
async function step(by: 1 | -1): Promise<void> {
  const mine = search
  if (!mine?.query) return
  const had = mine.hits.length
  if (by > 0 && mine.at === had - 1 && hasMore(mine)) {
    await read(mine)
    // `add` has shown the first result already.
    if (!had) return
  }
  if (search === mine && mine.hits[mine.at + by]) await show(mine, mine.at + by)
}

async function show(mine: Search, at: number): Promise<void> {
  mine.at = at
  drawCount(mine)
  const { id } = mine.hits[at]!
  if ((await jumpToMsg(id)) && search === mine && mine.hits[mine.at]?.id === id) markSearchHit(id, mine.query)
}

function drawCount(mine: Search): void {
  const { query, hits, at, reading, device } = mine
  if (search !== mine || !$('#chatSearchBar')) return
  const more = hasMore(mine)
  $('#csCount')!.textContent = !query
    ? ''
    : hits.length
      ? `${faNum(at + 1)} از ${faNum(hits.length)}${more ? '+' : ''}`
      : reading
        ? '…'
        : 'بدون نتیجه'
  // The button stays alive without a result, because it also searches further back.
  $<HTMLButtonElement>('#csUp')!.disabled = !query || (at >= hits.length - 1 && !more)
  $<HTMLButtonElement>('#csDown')!.disabled = at <= 0
  // Nobody takes for the whole chat what was only a part of it.
  const { seen, halted } = device ?? {}
  const reach = $('#csReach')!
  reach.hidden = !more || !(reading || halted)
  reach.firstElementChild!.textContent = `${faNum(seen?.size)} پیامِ آخر جستجو شد${halted ? '' : '…'}`
  reach.lastElementChild!.textContent = halted ? 'ادامه' : 'توقف'
}

offer({ closeChatSearch, forgetHits })
