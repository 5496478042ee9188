// Names the tools of this folder.
import { registerTools } from '../kit'
import { adminAlertsSheet } from './alerts'
import { adminAuditSheet } from './audit'
import { adminCryptoSheet } from './coins'
import { adminPaySheet } from './pay-card'
import { adminRefundSheet } from './refund'
import { adminAnalyticsSheet } from './report'
import { adminRewardSheet } from './rewards'
import { adminSalesSheet } from './sales'
import { adminTopupsSheet } from './topups'
import './money.css'

const tools = {
  adminTopupsSheet,
  adminRefundSheet,
  adminPaySheet,
  adminCryptoSheet,
  adminRewardSheet,
  adminAuditSheet,
  adminAnalyticsSheet,
  adminSalesSheet,
  adminAlertsSheet,
}
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
