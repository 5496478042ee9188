// Names the tools of this folder.
import { registerTools } from '../kit'

registerTools({})
