// A section whose part of the app isn't there: it failed to load, or this build goes without it.
import { html, nodes, type Markup } from '../markup'
import { S } from '../state'
import { I, SET_IC } from '../ui/icons'
import { emptyState } from '../ui/states'
import { guestGateView } from './notices'

const PLAIN: Record<string, { title: string; icon: Markup; guest?: string }> = {
  home: { title: 'خانه', icon: I.home },
  store: { title: 'فروشگاه', icon: I.cart },
  myconfigs: { title: 'کانفیگ‌های من', icon: I.config, guest: 'configs' },
  wallet: { title: 'کیف پول', icon: I.wallet, guest: 'wallet' },
  support: { title: 'پشتیبانی', icon: I.support, guest: 'support' },
  guide: { title: 'راهنما', icon: SET_IC.book },
  download: { title: 'دانلود اپ', icon: I.dl },
  profile: { title: 'تنظیمات', icon: I.profile, guest: 'account' },
  reseller: { title: 'نمایندگی', icon: I.reseller },
  admin: { title: 'مدیریت', icon: I.admin },
  chats: { title: 'گفتگوها', icon: I.chats },
}

export function plainSection(tab: string, view: HTMLElement): void {
  const section = PLAIN[tab]!
  if (S.guest && section.guest) return guestGateView(view, section.guest)
  view.replaceChildren(nodes(html`<header class="screen-head"><h1>${section.title}</h1></header>${
    emptyState({ icon: section.icon, title: 'این بخش هنوز آماده نیست', line: 'بعداً دوباره سر بزن.' })}`))
}
