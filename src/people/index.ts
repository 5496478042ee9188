import { announce } from '../core/announce'
import { offer } from '../core/app'
import type { User } from '../core/state'
import { accountsSheet, edit, openEditProfile } from './late-edit'
import { closeProfileOverlay } from './profile/close'
import { profiles } from './profile/late-profiles'

const people = {
  // pages about a person or a chat
  openUserProfile: profiles.task('openUserProfile'), openChatProfile: profiles.task('openChatProfile'), closeProfileOverlay,
  showProfileQR: profiles.task('showProfileQR'),
  // who one is
  accountsSheet, openEditProfile,
}
type Offered = typeof people
declare module '../core/app' {
  interface App extends Offered {
    // Guests on a person's page. Whoever offers one takes its line away here.
    /** Fills `#pfProBadge` beside the name and `#pfProGift` below the buttons. */
    proPeerPaint?: (page: HTMLElement, userId: number, user: User) => unknown
  }
}
offer(people)

announce({
  layers: [{ place: 'page', close: closeProfileOverlay }],
  late: () => Promise.all([profiles.load(), edit.load()]),
  // Whatever else opens, from a notice for example, lies beneath the page.
  onChat: closeProfileOverlay,
  onSection: closeProfileOverlay,
})
