// What finds people to talk to. It comes after the first screen.
export { syncDeviceContacts } from './contact-sync'
export { newChatSheet } from './new-chat'
