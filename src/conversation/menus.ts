// What is done with messages and chats beyond reading and writing. It comes after the first screen.
export { deleteSecretFlow } from './delete-chat'
export { forwardManySheet } from './forward'
export { chatHeaderMenu } from './header-menu'
export { msgMenu } from './message-menu'
export { reactorsSheet } from './reactors'
export { chatSearchSheet, openChatSearch } from './search'
export { searchHeld } from './search-held'
