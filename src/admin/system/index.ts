// Names the tools of this folder.
import { registerTools } from '../kit'
import { adminRunbookSheet } from '../tab/runbook'
import { adminBackupsSheet } from './backups'
import { adminMaintSheet } from './maintenance'
import { adminOutageSheet } from './outage'
import { adminProSheet } from './pro'
import { adminProSubsSheet } from './pro-subscribers'
import { adminTelegramSheet } from './telegram'
import { adminTunnelSheet } from './tunnel'
import { admin2FASheet } from './two-factor'

const tools = {
  admin2FASheet,
  adminBackupsSheet,
  adminMaintSheet,
  adminOutageSheet,
  adminProSheet,
  adminProSubsSheet,
  adminRunbookSheet,
  adminTelegramSheet,
  adminTunnelSheet,
}
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
