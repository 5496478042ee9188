// What loads after the first screen.
export { askNewcomer, askWhoIsNew, maybeAskRecoveryCode } from './ask-for-code'
export { recoveryCodeSheet } from './code-sheet'
export { checkHelp } from './help-request'
export { copySheet, unlockSheet } from '../keys/unlock-sheet'
export { renderAuth } from './recovery-screen'
export { asOwner } from '../sign-in/as-owner'
export { changePassword } from '../sign-in/change-password'
export { termsSheet } from '../sign-in/terms'
