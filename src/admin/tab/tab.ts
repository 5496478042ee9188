// The console's own page: a search over everything, and six segments. It reads what waits every few seconds.
import { $, $$ } from '../../core/dom'
import { fill, html } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { I } from '../../core/ui/icons'
import { admFailHtml, admSkel, hasTool, longCall, markOpened, openTool } from '../kit'
import { admBusy, admOpenTool } from '../registry/opening'
import { admPaneClick, admSearch, freshenFound, freshenTools } from '../registry/search'
import { renderUsers } from '../registry/users'
import type { AdminOverview, AdminUserEntry } from '../types'
import { updateAdminBadge } from './badge'
import { paintAdminClients } from './clients'
import { adminDashHtml } from './dashboard'
import './tab.css'
import { ADMIN_CATS, tileGrid, wireAdminTiles } from './tiles'

const SEGMENTS = [
  ['dash', 'داشبورد'],
  ['finance', 'مالی'],
  ['services', 'سرویس‌ها'],
  ['content', 'محتوا'],
  ['users', 'کاربران'],
  ['system', 'سیستم'],
] as const
const POLL_MS = 5000
/** The figures couldn't be read, and none are known. */
let failed = false

function take(overview: AdminOverview): void {
  S.adminOverview = overview
  S.adminNeed = overview.counts?.total ?? 0
}

/** The tools stand at once: on the day of a cut they are needed most, and the list of people takes longest. */
export function renderAdminTab(view: HTMLElement): void {
  fill(
    view,
    html`
      <header class="screen-head"><h1>پنل مدیریت</h1></header>
      <div id="admBody"></div>
    `,
  )
  const body = $('#admBody', view)!
  if (!SEGMENTS.some(([key]) => key === S.adminSeg)) S.adminSeg = 'dash'
  failed = false
  fill(
    body,
    html`
      <label class="search">
        ${I.search}
        <input
          id="admQ"
          type="search"
          autocomplete="off"
          enterkeyhint="search"
          placeholder="جستجو: بخش، کاربر، موبایل یا سرویس…"
          aria-label="جستجو در پنل" />
      </label>
      <div id="admResults" hidden></div>
      <div class="chips adm-segs" id="admSegs" role="tablist">
        ${SEGMENTS.map(
          ([key, label]) => html`
            <button type="button" class="chip" role="tab" data-k="${key}" data-leaves>${label}</button>
          `,
        )}
      </div>
      <div id="admPane"></div>
    `,
  )
  $('#admSegs', view)!.onclick = ({ target }) => {
    const key = (target as Element).closest<HTMLElement>('[data-k]')?.dataset.k
    if (!key || key === S.adminSeg) return
    S.adminSeg = key
    renderAdminSeg(view)
  }
  const search = $<HTMLInputElement>('#admQ', view)!
  search.oninput = () => admSearch(search.value)
  $('#admResults', view)!.onclick = admPaneClick
  const pane = $('#admPane', view)!
  wireAdminTiles(pane)
  wireAdminDash(pane)
  renderAdminSeg(view)
  updateAdminBadge()
  void watch(view).then(() => {
    if (view.isConnected) void readPeople(OLD_MS)
  })
}

/** Somebody who has come since is looked for in vain. */
const OLD_MS = 60_000
let people: Promise<void> | undefined
let readAt = 0
/** Unless they were read a moment ago: on a thin line that takes long. */
function readPeople(fresh = 0): Promise<void> {
  if (S.adminUsers && Date.now() - readAt < fresh) return Promise.resolve()
  return (people ??= longCall<{ users: AdminUserEntry[] }>('/admin/users')
    .then(
      ({ users }) => {
        S.adminUsers = users
        readAt = Date.now()
        $('#admUserList')?.dispatchEvent(new Event('adm-people'))
      },
      () => {
        const list = $('#admUserList')
        // A search may have found people meanwhile.
        if (S.adminUsers || !list || !$('.adm-skel', list)) return
        fill(list, admFailHtml())
        $('[data-retry]', list)!.onclick = () => {
          fill(list, admSkel())
          void readPeople()
        }
      },
    )
    .finally(() => {
      people = undefined
    }))
}

function renderAdminSeg(view: HTMLElement): void {
  const pane = $('#admPane', view)
  if (!pane) return
  for (const chip of $$('#admSegs [data-k]', view)) {
    const chosen = chip.dataset.k === S.adminSeg
    chip.setAttribute('aria-selected', String(chosen))
    if (chosen) chip.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }
  if (S.adminSeg === 'users') {
    renderUsers(
      pane,
      view,
      () => renderAdminTab(view),
      () => void readPeople(OLD_MS),
    )
    void readPeople()
  } else if (S.adminSeg === 'dash') drawDash(pane)
  else fill(pane, tileGrid(ADMIN_CATS[S.adminSeg!]))
  markOpened(pane)
}

/** Every few seconds it is drawn anew: neither the keyboard's place nor a tap that has begun may be lost by it. */
function drawDash(pane: HTMLElement): void {
  if (pane.matches(':active')) return
  if (!S.adminOverview) {
    fill(pane, failed ? admFailHtml() : admSkel())
    const again = $('[data-retry]', pane)
    if (again) again.onclick = () => renderAdminTab(pane.closest('main')!)
    return
  }
  const held = pane.contains(document.activeElement) ? (document.activeElement as HTMLElement).dataset.opens : undefined
  fill(pane, adminDashHtml(S.adminOverview))
  paintAdminClients()
  markOpened(pane)
  if (held) $(`[data-opens="${held}"]`, pane)?.focus({ preventScroll: true })
}

function wireAdminDash(pane: HTMLElement): void {
  pane.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('.adm-need [data-tool]')
    const online = (target as Element).closest('[data-online]')
    if (row) void admOpenTool(row.dataset.tool!, row)
    else if (online && hasTool('adminOnlineSheet')) void admBusy(online, () => openTool('adminOnlineSheet'))
  })
}

/** Keeps the numbers fresh for as long as this page is on screen; done after the first reading. */
function watch(view: HTMLElement): Promise<void> {
  clearInterval(S.adminTimer)
  let reading = false
  const read = async (): Promise<void> => {
    reading = true
    try {
      take(await api<AdminOverview>('/admin/overview'))
      S.adminUnseen = 0
      updateAdminBadge()
    } catch {
      failed = true /* the next one may come through */
    }
    reading = false
    const pane = $('#admPane', view)
    if (S.adminSeg === 'dash' && pane?.isConnected) drawDash(pane)
  }
  const look = (): void => {
    if (!reading) void read()
    void freshenTools()
  }
  $('#admPane', view)!.addEventListener('adm-left', () => {
    look()
    freshenFound()
  })
  const timer = setInterval(() => {
    if (S.tab !== 'admin' || !$('#admPane', view)) {
      clearInterval(timer)
      if (S.adminTimer === timer) S.adminTimer = undefined
      return
    }
    // Nobody looks, and the line may be paid by the megabyte.
    if (!document.hidden) look()
  }, POLL_MS)
  S.adminTimer = timer
  return read()
}
