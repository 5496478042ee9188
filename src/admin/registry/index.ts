// Names the tools of this folder, and what the person's file draws with.
import { registerTools } from '../kit'
import { adminActivitySheet } from './activity'
import './log.css'

export { adminUserActivity } from './activity-tab'
export { auditLabel } from './audit-labels'
export { adminUserDeviceHtml } from './device-card'
export { adminActivitySheet }

const tools = { adminActivitySheet }
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
