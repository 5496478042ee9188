// The system's Back moves inside the app instead of leaving it.
import { app } from '../app'
import { shell } from '../shell'
import { S } from '../state'
import { toast } from '../ui/toast'
import { enterChatArea, enterShopArea, switchTab } from './dock'
import { closeTopLayer, screenCovered } from './layers'
import { NAV, navHere, navSame } from './nav-stack'
import { sectionHidden } from './sections'

const TWICE_WITHIN = 2000
let lastRootBack = 0

/** To the screen before this one; false when there is none. */
export function navBack(): boolean {
  const here = navHere()
  for (let to = NAV.stack.pop(); to; to = NAV.stack.pop()) {
    if (navSame(to, here) || (to.tab !== 'home' && to.tab !== 'chats' && sectionHidden(to.tab))) continue
    NAV.back = true
    try {
      if (to.area === 'chat' && to.tab === 'chats') enterChatArea()
      else if (to.area === 'shop' && to.tab === 'home') enterShopArea()
      else {
        if (to.tab === 'admin' && to.adm) S.adminSeg = to.adm
        switchTab(to.tab)
      }
    } finally {
      NAV.back = false
    }
    return true
  }
  return false
}

/** The history holds one entry more than the page needs: each Back uses it up, and the page puts it there again. */
function arm(): void {
  history.pushState({ vesk: 1 }, '')
}

export function initBackButton(): void {
  try {
    // A reloaded page finds its own entries.
    if (!(history.state as { vesk?: 1 } | null)?.vesk) {
      const { href, pathname } = location
      // The history entry below this one loses the link, or Back would open it a second time.
      history.replaceState({ veskRoot: 1 }, '', pathname)
      history.pushState({ vesk: 1 }, '', href)
    }
  } catch {
    return /* a browser that refuses history changes keeps its own Back */
  }
  addEventListener('popstate', ({ state }) => {
    // A link that changes only the hash tells of itself the same way; its entry is as good as the armed one.
    if (!state && location.hash) history.replaceState({ vesk: 1 }, '')
    else if (step()) arm()
    else leave()
  })
}

/** One step back inside the app; false when there is nowhere left to go. */
function step(): boolean {
  if (closeTopLayer()) return true
  if (!screenCovered()) {
    if (navBack()) return true
    if (S.area === 'chat') return (enterShopArea(), true)
    if (S.tab && S.tab !== 'home') return (switchTab('home'), true)
  }
  if (app.inCall()) {
    if (!shell('moveToBack')) toast('تماس در جریان است — برای پایان، دکمهٔ قرمز را بزن')
    return true
  }
  const now = Date.now()
  if (now - lastRootBack < TWICE_WITHIN) return false
  lastRootBack = now
  toast('برای خروج، یک‌بار دیگر بازگشت را بزنید')
  return true
}

function leave(): void {
  history.back()
  // Where no page came before this one, the browser stays here, and so may the user.
  addEventListener('pointerdown', arm, { once: true })
}
