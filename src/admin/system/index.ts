// Names the tools of this folder.
import { registerTools } from '../kit'
import { adminRunbookSheet } from '../tab/runbook'

registerTools({ adminRunbookSheet })
