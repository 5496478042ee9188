// Loaded as one piece when somebody picks something.
export { openPanel } from './panel'
export { saveGifFromMsg } from './save-gif'
export { stickerInfoSheet } from './sticker-sheet'
