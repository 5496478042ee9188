// Names the tools of this folder.
import { registerTools } from '../kit'
import { adminBulkSheet } from './bulk'
import { paintDeleted } from './deleted'
import { adminOnlineSheet } from './online'
import './people.css'
import { adminRecoverySheet } from './recovery-requests'
import { adminReportsSheet } from './reports'
import { adminResellerReqSheet } from './reseller-requests'
import { adminServiceSheet } from './service-file'
import { adminTicketsSheet } from './tickets'
import { adminUserSheet } from './user-file'

const tools = {
  adminUserSheet,
  adminServiceSheet,
  adminOnlineSheet,
  adminBulkSheet,
  paintDeleted,
  adminTicketsSheet,
  adminReportsSheet,
  adminResellerReqSheet,
  adminRecoverySheet,
}
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
