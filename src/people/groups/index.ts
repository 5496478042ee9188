// What managers do from a chat's profile; loaded together with it.
import '../../core/ui/sheet-parts.css'
import './groups.css'

export { addMemberFlow } from './add-member'
export { deleteChatFlow } from './delete-chat'
export { memberManageMenu } from './member-menu'
export { requestsFlow } from './requests'
export { groupSettingsSheet } from './settings'
export { statsFlow } from './stats'
