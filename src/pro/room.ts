// Everything of the paid tier. It comes after the first screen.
export { refreshProSlot } from './card'
export { openProGift } from './gift'
export { proGiftNudge, proLimitNudge, proOnNotice, proPeerPaint, proWhere } from './notices'
export { openProPage } from './pro-page'
export { volumeRefusal } from './volume'
