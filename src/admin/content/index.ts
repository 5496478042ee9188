// Names the tools of this folder.
import { registerTools } from '../kit'
import { adminAppsSheet } from './app-links'
import { adminAppUiSheet } from './app-ui'
import { adminBannerSheet } from './banner'
import { adminAnnounceSheet } from './broadcast'
import './content.css'
import { adminGatesSheet } from './gates'
import { adminHelpSheet } from './help'
import { adminNotifSheet, adminWinbackSheet } from './reminders'
import { adminStartFlowSheet } from './start-flow'
import { adminStoryAllSheet } from './story-all'
import { adminTermsSheet } from './terms'
import { adminTestSheet } from './test-account'
import { adminVersionSheet } from './version'

const tools = {
  adminAnnounceSheet,
  adminAppsSheet,
  adminAppUiSheet,
  adminBannerSheet,
  adminGatesSheet,
  adminHelpSheet,
  adminNotifSheet,
  adminStartFlowSheet,
  adminStoryAllSheet,
  adminTermsSheet,
  adminTestSheet,
  adminVersionSheet,
  adminWinbackSheet,
}
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
