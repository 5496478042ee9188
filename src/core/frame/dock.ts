// The two areas, their sections, and the dock between them. Every way into a section ends here.
import { announcedNamed, tell } from '../announce'
import { app, offer } from '../app'
import { deviceMemory } from '../device'
import { $, $$, appRoot } from '../dom'
import { faNum } from '../format'
import { attributes, element, html, nodes, type Markup } from '../markup'
import { S } from '../state'
import { beginAtHeading } from '../ui/focus'
import { I } from '../ui/icons'
import { keepSecondTap } from '../ui/double-taps'
import { applyAnnouncement } from './announcement'
import { navHere, navNote } from './nav-stack'
import { guestGateView, renderMaintenance } from './notices'
import { sectionHidden, sectionMaintained } from './sections'

const DOCK: [tab: string, label: string, icon: Markup][] = [
  ['chat', 'گفتگوها', I.chats],
  ['store', 'فروشگاه', I.cart],
  ['home', 'خانه', I.home],
  ['wallet', 'کیف‌پول', I.wallet],
  ['settings', 'تنظیمات', I.profile],
]

export function renderNav(): void {
  const dock = $('#nav')
  if (!dock) return
  const active = S.area === 'chat' ? 'chat' : S.tab === 'profile' ? 'settings' : S.tab
  appRoot.classList.toggle('area-chat', S.area === 'chat')
  const unread = S.chats.reduce((sum, chat) => (chat.archived || chat.muted ? sum : sum + (chat.unread || 0)), 0)
  const items = DOCK.filter(([tab]) => !sectionHidden(tab))
  dock.classList.toggle('even', items.length % 2 === 0)
  const drawing = html`
    ${items.map(
      ([tab, label, icon]) => html`
        <button
          data-tab="${tab}"
          class="${tab === 'home' && 'center '}${tab === active && 'active'}"
          ${tab === active && attributes` aria-current="page"`}>
          ${icon}
          <span class="one-line">${label}</span>
          ${
            tab === 'chat' &&
            html`
              <span class="badge" role="img" hidden></span>
            `
          }
        </button>
      `,
    )}
  `
  // Drawn at every message that comes in, so it mostly stays as it is: whoever listens may be in the middle of it.
  if (drawing.text !== drawn.get(dock)) {
    const focused = dock.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.tab
    dock.replaceChildren(nodes(drawing))
    drawn.set(dock, drawing.text)
    // English words take their places first.
    requestAnimationFrame(() => fitWords(dock))
    if (focused) $(`[data-tab="${focused}"]`, dock)?.focus({ preventScroll: true })
  }
  const badge = $('.badge', dock)
  if (badge) {
    badge.hidden = !unread
    badge.textContent = unread ? faNum(unread) : ''
    badge.setAttribute('aria-label', `${badge.textContent} خوانده‌نشده`)
  }
  dock.onclick = event => {
    const tab = (event.target as Element).closest<HTMLElement>('[data-tab]')?.dataset.tab
    if (tab) switchTab(tab)
  }
  applyAnnouncement()
}
const drawn = new WeakMap<HTMLElement, string>()

/** The system's largest text leaves no room for whole words, and smaller ones are easier to read than halves. */
function fitWords(dock: HTMLElement): void {
  dock.style.removeProperty('--fit')
  const fit = Math.min(...$$('.one-line', dock).map(({ clientWidth, scrollWidth }) => clientWidth / scrollWidth))
  if (fit < 1) dock.style.setProperty('--fit', (fit * 0.95).toFixed(2))
}

/** Opens a section by its key. */
export function switchTab(tab: string): void {
  const from = navHere()
  if (sectionHidden(tab)) tab = 'home'
  if (tab === 'chat') return enterChatArea()
  if (tab === 'shop') return enterShopArea()
  if (tab === 'settings') tab = 'profile'
  const known = announcedNamed('sections', tab)
  if (!known) tab = 'home'
  if (!known?.anyArea) leaveChatArea()
  if (tab !== 'admin') stopAdminPoll()
  navNote({ area: S.area ?? 'shop', tab, adm: tab === 'admin' ? S.adminSeg || 'home' : '' }, from)
  S.tab = tab
  renderNav()
  const view = freshView()
  const [key, label] = known?.maintained ?? []
  if (key && sectionMaintained(key)) return renderMaintenance(view, label!)
  // Without an open chat a playing note has its bar, and with it its buttons, only in the chat list.
  if (tab !== 'chats' && !S.activeChat) app.stopChatAudio()
  draw(tab, view)
}

/** To the chat list. */
export function enterChatArea(): void {
  if (sectionHidden('chat')) return switchTab('home')
  navNote({ area: 'chat', tab: 'chats', adm: '' })
  stopAdminPoll()
  S.area = 'chat'
  S.tab = 'chats'
  renderNav()
  const view = freshView()
  if (S.guest) return guestGateView(view, 'chat')
  if (sectionMaintained('chat')) return renderMaintenance(view, 'گفتگوها')
  draw('chats', view)
  app.freshenChats().catch(reason => console.warn('[chats]', reason))
  if (!deviceMemory.get('contacts_synced'))
    setTimeout(
      () =>
        void import('./contacts-prompt').then(
          prompt => prompt.maybeAskContacts(),
          () => {
            /* another time */
          },
        ),
      1200,
    )
}

/** To the shop's home. */
export function enterShopArea(): void {
  navNote({ area: 'shop', tab: 'home', adm: '' })
  stopAdminPoll()
  leaveChatArea()
  S.tab = 'home'
  renderNav()
  draw('home', freshView())
}

function draw(tab: string, view: HTMLElement): void {
  announcedNamed('sections', tab)?.draw(view)
  tell('onSection', tab, view)
}

function leaveChatArea(): void {
  if (S.area === 'chat') app.stopChatAudio()
  S.area = 'shop'
}

function stopAdminPoll(): void {
  clearInterval(S.adminTimer)
  S.adminTimer = undefined
}

/** Each section gets an element of its own: what the last one still waits for lands in the old one, out of the page. */
function freshView(): HTMLElement {
  const view = element(html`
    <main id="mainView" class="view"></main>
  `)
  keepSecondTap(view)
  $('#mainView')!.replaceWith(view)
  // After the caller has drawn the section.
  queueMicrotask(() => beginAtHeading(view))
  return view
}

// The notices lead back into a section, and can't import what imports them.
declare module '../app' {
  interface App {
    switchTab(tab: string): void
  }
}
offer({ switchTab })
