// The activity log of one person or of everybody: by kind and words, with older entries as one scrolls.
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { faNum } from '../../core/format'
import { element, fill, html, NOTHING } from '../../core/markup'
import { api, apiFetch } from '../../core/net/api'
import { NATIVE } from '../../core/shell'
import { copyTextLater } from '../../core/ui/clipboard'
import { I } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { ADM, admOpenUser, admSheet, type AnyUser } from '../kit'
import { addEntries, logRow, type ActivityPage } from './log-lines'
import { retention } from './retention'

const ACT_CATS = [
  ['', 'همه'],
  ['auth', 'ورود و امنیت'],
  ['money', 'خرید و کیف پول'],
  ['svc', 'خدمات'],
  ['social', 'گفتگو و تماس'],
  ['admin', 'مدیریت'],
] as const
const PAUSE_MS = 350
/** How near the end of the list may come before more is read. */
const AHEAD_PX = 240
/** Pages that follow each other while nobody scrolls: a search that finds nothing must not read the whole log. */
const MOST_UNASKED = 30

interface Filter {
  kind: string
  words: string
}

/** Back from somebody's file returns to what was sought and how far one had read. */
export function adminActivitySheet(user?: AnyUser, filter: Filter = { kind: '', words: '' }): void {
  const whose = Number(user?.id) > 0 ? user : undefined
  admSheet({
    title: whose ? 'لاگِ فعالیت' : 'آخرین فعالیت‌ها',
    guard: false,
    reopen: () => adminActivitySheet(user, filter),
    body: html`
      <div class="adm-views">
        <label class="search">
          ${I.search}
          <input
            type="search"
            autocomplete="off"
            enterkeyhint="search"
            value="${filter.words}"
            aria-label="جستجو در لاگ"
            placeholder="جستجو: کار، مبلغ، IP، دستگاه${!whose && '، کاربر'}…" />
        </label>
        <div class="chips">
          ${ACT_CATS.map(
            ([key, label]) => html`
              <button type="button" class="chip" data-k="${key}" aria-pressed="${String(key === filter.kind)}">
                ${label}
              </button>
            `,
          )}
        </div>
      </div>
      <div class="buttons">
        <button type="button" class="button" data-copy title="کپیِ لاگ به‌صورتِ متن">📋 کپی</button>
        ${
          !NATIVE &&
          html`
            <button type="button" class="button" data-file title="دانلودِ فایلِ متنی">⬇️ فایل</button>
          `
        }
      </div>
      <div class="adm-log-list"></div>
      <p class="adm-log-end" role="status"></p>
      <div class="adm-keep" hidden></div>
    `,
    onMount: panel => {
      $('.adm-sh-t', panel)!.append(
        element(html`
          <small class="adm-sub">
            ${
              whose
                ? html`
                    <bdi>${whose.display_name}</bdi>
                    ${' '}
                    ${
                      whose.username &&
                      html`
                        <span class="ltr">@${whose.username}</span>
                      `
                    }
                  `
                : 'همهٔ کاربران، تازه‌ترین بالا'
            }
          </small>
        `),
      )
      show(panel, filter, whose)
    },
  })
}

const queryOf = ({ kind, words }: Filter, before?: number): string => {
  const query = new URLSearchParams({
    ...(kind && { kind }),
    ...(words && { q: words }),
    ...(before && { before: String(before) }),
  }).toString()
  return query && `?${query}`
}

function show(panel: HTMLElement, filter: Filter, whose?: AnyUser): void {
  const path = whose ? `/admin/users/${whose.id}/activity` : '/admin/activity'
  const read = logReader(panel, path, filter)
  wireFilter(panel, filter, read)
  $('.adm-log-list', panel)!.onclick = ({ target }) => {
    const person = (target as Element).closest<HTMLElement>('[data-person]')
    if (person) void admOpenUser(Number(person.dataset.person))
  }
  wireCopies(
    panel,
    () => `/api${path}.txt${queryOf(filter)}`,
    `activity-${whose ? whose.username || whose.id : 'all'}.txt`,
  )
  read()
}

/** What reads the log from its newest entry on, as far as somebody scrolls; called again after each change of the filter. */
function logReader(panel: HTMLElement, path: string, filter: Filter): () => void {
  const body = $('.adm-sh-b', panel)!
  const list = $('.adm-log-list', panel)!
  const end = $('.adm-log-end', panel)!
  let next: number | undefined
  let done = false
  let unasked = 0
  let { scroll } = ADM
  ADM.scroll = 0
  /** The reading under way; a new filter ends it. */
  let reading: object | undefined

  const ending = (): string => {
    const count = $$('.adm-log', list).length
    const filtered = !!(filter.kind || filter.words)
    if (!done) return ''
    if (count) return `${faNum(count)} رویداد${filtered ? ' با این فیلتر' : ''} — همین بود`
    return filtered ? 'چیزی با این فیلتر پیدا نشد' : 'هنوز فعالیتی ثبت نشده'
  }

  const offerMore = (words: string): void => {
    fill(
      end,
      html`
        <button type="button" class="button soft">${words}</button>
      `,
    )
    end.firstElementChild!.addEventListener('click', () => {
      unasked = 0
      void more()
    })
  }

  async function more(): Promise<void> {
    if (reading || done || !panel.isConnected) return
    const mine = (reading = {})
    const isOver = (): boolean => reading !== mine || !panel.isConnected
    fill(
      end,
      html`
        <span class="spinner" aria-label="در حال بارگذاری"></span>
      `,
    )
    let page: ActivityPage
    try {
      page = await api<ActivityPage>(path + queryOf(filter, next))
    } catch (failure) {
      if (isOver()) return
      reading = undefined
      return offerMore(`${wordsOf(failure, 'خطا')} — دوباره`)
    }
    if (isOver()) return
    reading = undefined
    addEntries(list, page.items, logRow)
    next = page.next
    done = !next
    if (scroll) body.scrollTop = scroll
    if (done || body.scrollTop >= scroll) scroll = 0
    end.textContent = ending()
    if (page.keep_days) retention($('.adm-keep', panel)!, page.keep_days, startOver)
    if (done) return
    if (unasked++ < MOST_UNASKED) requestAnimationFrame(readAhead)
    else if (isNear()) offerMore('در قدیمی‌تر‌ها هم بگرد')
  }

  const isNear = (): boolean => end.getBoundingClientRect().top < body.getBoundingClientRect().bottom + AHEAD_PX
  function readAhead(): void {
    if (isNear()) void more()
  }

  function startOver(): void {
    reading = next = undefined
    done = false
    unasked = 0
    fill(list, NOTHING)
    void more()
  }

  body.addEventListener(
    'scroll',
    () => {
      unasked = 0
      readAhead()
    },
    { passive: true },
  )
  return startOver
}

function wireFilter(panel: HTMLElement, filter: Filter, changed: () => void): void {
  const search = $<HTMLInputElement>('input', panel)!
  let pause: ReturnType<typeof setTimeout> | undefined
  search.oninput = () => {
    clearTimeout(pause)
    pause = setTimeout(() => {
      if (search.value.trim() === filter.words) return
      filter.words = search.value.trim()
      changed()
    }, PAUSE_MS)
  }
  $('.chips', panel)!.onclick = ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>('[data-k]')
    if (!chosen || chosen.dataset.k === filter.kind) return
    filter.kind = chosen.dataset.k!
    for (const chip of $$('.chips > *', panel)) chip.setAttribute('aria-pressed', String(chip === chosen))
    changed()
  }
}

/** The whole log under the filter as a text: into the clipboard, or as a file. */
function wireCopies(panel: HTMLElement, address: () => string, fileName: string): void {
  const asText = async (): Promise<string> => {
    const answer = await apiFetch(address())
    if (!answer.ok) throw new Error(`log: ${answer.status}`)
    return answer.text()
  }
  $('[data-copy]', panel)!.onclick = async () => {
    const copied = await copyTextLater(asText()).catch(() => false)
    toast(copied ? 'لاگ کپی شد 📋' : 'کپی نشد', { good: copied })
  }
  const file = $('[data-file]', panel)
  if (file)
    file.onclick = async () => {
      try {
        app.saveBlob(new Blob([await asText()], { type: 'text/plain;charset=utf-8' }), fileName)
      } catch {
        toast('دریافتِ فایل نشد')
      }
    }
}
