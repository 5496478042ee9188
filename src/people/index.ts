import { announce } from '../core/announce'
import { offer } from '../core/app'
import { overlay } from '../core/frame/layers'
import type { User } from '../core/state'
import { accountsSheet, edit, openEditProfile } from './late-edit'
import { closeProfileOverlay } from './profile/close'
import { profiles } from './profile/late-profiles'

const people = {
  // pages about a person or a chat
  openUserProfile: profiles.task('openUserProfile'),
  openChatProfile: profiles.task('openChatProfile'),
  closeProfileOverlay,
  showProfileQR: profiles.task('showProfileQR'),
  // who one is
  accountsSheet,
  openEditProfile,
}
type Offered = typeof people
declare module '../core/app' {
  interface App extends Offered {}
}
offer(people)

announce({
  layers: [{ place: 'page', ...overlay('.profile-screen') }],
  late: () => Promise.all([profiles.load(), edit.load()]),
  events: { 'me:updated': async (me: Partial<User>) => (await edit.load()).ownChangedElsewhere(me) },
  // Whatever else opens, from a notice for example, lies beneath the page.
  onChat: closeProfileOverlay,
  onSection: closeProfileOverlay,
})
