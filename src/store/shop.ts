// The rooms behind the home: buying, what was bought, the wallet, help. They load after the first screen.
import './store.css'
import './wallet.css'

export { connectGuideSheet, renderGuide } from './guide'
export { FAQ_DEFAULT, GUIDE_STEPS } from './guide-words'
export { renderMyConfigs } from './my-configs'
export { connectAppsSheet } from './outside-apps'
export { renewSheet } from './renew'
export { shareToChatPicker } from './share-to-chat'
export { drawStore, renderShopStore } from './store-page'
export { topupStart } from './topup'
export { loadWallet, renderWallet } from './wallet'
