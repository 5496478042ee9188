// Names the tools of this folder.
import { registerTools } from '../kit'
import './catalogue.css'
import { adminDiscountsSheet } from './discounts'
import { adminManualConfigSheet } from './manual-config'
import { adminPanelsSheet } from './panels'
import { adminPlansSheet } from './plans'
import { adminPricingSheet } from './pricing'
import { adminStickersSheet } from './stickers'
import { adminStoreSheet } from './store-front'

const tools = {
  adminDiscountsSheet,
  adminManualConfigSheet,
  adminPanelsSheet,
  adminPlansSheet,
  adminStickersSheet,
  adminStoreSheet,
  pricingFormSheet: adminPricingSheet,
}
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
