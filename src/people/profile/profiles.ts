// What loads after the first screen.
export { openChatProfile } from './chat-profile'
export { showProfileQR } from './qr-sheet'
export { openUserProfile } from './user-profile'
