// The rooms behind the home: buying, what was bought, the wallet, help. They load after the first screen.
import './store.css'
import './wallet/wallet.css'

export { connectGuideSheet, renderGuide } from './help/guide'
export { FAQ_DEFAULT, GUIDE_STEPS } from './help/guide-words'
export { renderMyConfigs } from './services/my-configs'
export { connectAppsSheet } from './help/outside-apps'
export { renewSheet } from './services/renew'
export { shareToChatPicker } from './services/share-to-chat'
export { drawStore, renderShopStore } from './plans/store-page'
export { topupStart } from './wallet/topup'
export { loadWallet, renderWallet } from './wallet/wallet'
