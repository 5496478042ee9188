// Everybody's questions to support.
import { $, $$ } from '../../core/dom'
import { faNum } from '../../core/format'
import { fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { normSearch } from '../../core/text'
import { I } from '../../core/ui/icons'
import { wordsLine } from '../../core/ui/words-line'
import { admAgo, admLoad, admSeg, admUserLink } from '../kit'
import { awaitsAnswer, ticketState, type TicketLine } from './records'
import { openTicket } from './summary-tab'

interface Ticket extends TicketLine {
  user_id: number
  username: string
  display_name: string
}

const EMPTY = { open: 'تیکتِ بازی نیست 🎉', closed: 'تیکتِ بسته‌ای نیست' }
type View = keyof typeof EMPTY

const row = (ticket: Ticket): Markup => html`
  <div class="row adm-ticket">
    <div class="row-body">
      <button type="button" class="row-title" data-ticket="${ticket.id}">
        <bdi>${wordsLine(ticket.subject)}</bdi>
      </button>
      <span class="row-line">${admUserLink({ ...ticket, id: ticket.user_id })}</span>
    </div>
    <span class="adm-ticket-end">
      <small>${admAgo(ticket.last_at)}</small>
      <span class="tag ${awaitsAnswer(ticket) ? 'warn' : ticket.status === 'open' && 'good'}">
        ${ticketState(ticket)}
      </span>
    </span>
  </div>
`

export function adminTicketsSheet(tab?: string): unknown {
  let view: View = tab === 'closed' ? 'closed' : 'open'
  return admLoad(
    'تیکت‌ها',
    () => api<{ tickets: Ticket[] }>('/admin/tickets'),
    ({ tickets }, overlay) => {
      overlay._follows = true
      const of = (which: View): Ticket[] => tickets.filter(({ status }) => (status === 'open') === (which === 'open'))
      return {
        guard: false,
        body: html`
          <div class="adm-views">
            ${admSeg(
              'tkTabs',
              [
                ['open', `باز (${faNum(of('open').length)})`],
                ['closed', `بسته (${faNum(of('closed').length)})`],
              ],
              view,
              { noguard: true },
            )}
            <label class="search" data-noguard>
              ${I.search}
              <input
                id="tkFind"
                type="search"
                autocomplete="off"
                enterkeyhint="search"
                placeholder="جستجو در تیکت‌ها"
                aria-label="جستجو در تیکت‌ها" />
            </label>
          </div>
          <div data-list></div>
        `,
        onMount: panel => {
          const list = $('[data-list]', panel)!
          const search = $<HTMLInputElement>('input', panel)!
          let shown: Ticket[] = []
          const filter = (): void => {
            const sought = normSearch(search.value.trim())
            $$('.adm-ticket', list).forEach((element, at) => {
              const { subject, display_name, username } = shown[at]!
              element.hidden = !normSearch(`${subject} ${display_name} @${username}`).includes(sought)
            })
          }
          const show = (): void => {
            shown = of(view).sort((one, other) => Number(awaitsAnswer(other)) - Number(awaitsAnswer(one)))
            fill(
              list,
              shown.length
                ? html`
                    <div class="rows">${shown.map(row)}</div>
                  `
                : html`
                    <p class="adm-none">${EMPTY[view]}</p>
                  `,
            )
            filter()
          }
          search.oninput = filter
          $('#tkTabs', panel)!.addEventListener('adm-change', event => {
            view = (event as CustomEvent<{ v: View }>).detail.v
            show()
          })
          list.onclick = ({ target }) => {
            const tapped = (target as Element).closest<HTMLElement>('[data-ticket]')?.dataset.ticket
            const ticket = tickets.find(({ id }) => id === Number(tapped))
            if (ticket) openTicket(ticket.id, ticket.user_id)
          }
          show()
        },
      }
    },
  )
}
