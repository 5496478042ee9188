// What the download page and the card about installing show. It comes after the first screen.
export { offerInstalling } from './card'
export { mirrorSheet } from './mirrors'
export { drawGate } from './page'
