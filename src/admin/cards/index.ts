// The back room of the service cards. Names the tools of this folder.
import { registerTools } from '../kit'
import { adminSvcCardsSheet } from './card-list'
import '../../core/ui/sheet-parts.css'
import './cards.css'
import { adminSvcOrdersSheet } from './order-queue'

const tools = { adminSvcCardsSheet, adminSvcOrdersSheet }
type Given = typeof tools
declare module '../kit/tools' {
  interface Tools extends Given {}
}
registerTools(tools)
