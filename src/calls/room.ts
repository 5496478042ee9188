// All of a call's code. It comes with the first call, or quietly after the first screen; files that join steps are named here.
import './life/steps'

import { Call, inCall, steps } from './call'

export { Call, inCall, steps }
