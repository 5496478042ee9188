// All of a call's code. It comes with the first call, or quietly after the first screen. Files that join steps are named here.
import './life/add-sheet'
import './life/answering'
import './life/clock'
import './life/decline-with-message'
import './life/reviving'
import './life/volume'
import './media/bitrates'
import './media/camera'
import './media/capture'
import './media/link-state'
import './media/links'
import './media/monitor'
import './media/others-camera'
import './media/phone'
import './media/renegotiation'
import './media/routes'
import './media/speakers'
import './screen/camera-button'
import './screen/flip'
import './screen/mute'
import './screen/no-microphone'
import './screen/phone-window'
import './screen/screen'
import './screen/sound-button'

import { inCall, steps } from './call'
import { S } from '../core/state'
import { hearCall } from './life/events'
import { leaveCallScreen } from './life/page'
import { clearAway, linkBack, linkLost } from './life/resuming'

// The link may have come up before this code.
if (S.socket?.connected) clearAway()

export { hearCall, inCall, leaveCallScreen, linkBack, linkLost, steps }
export const startCall: typeof steps.startCall = (...dial) => steps.startCall(...dial)
