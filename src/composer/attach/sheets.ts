// Loaded as one piece once a chat is open.
export { attachSheet } from './attach-sheet'
export { confirmMediaBatch } from './confirm-batch'
export { confirmMedia } from './confirm-media'
export { loadScheduledBar } from '../special/scheduled-bar'
