// Loaded as one piece after the first screen.
import '../../core/ui/sheet-parts.css'
import './edit.css'

export { accountsSheet } from './accounts'
export { editChatSheet } from './edit-chat'
export { openEditProfile } from './edit-profile'
export { addMyPhoto, openMyPhotos, ownChangedElsewhere } from './photos'
