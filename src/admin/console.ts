// The staff's console, loaded for them alone.
import { admListEvents, followNews, readOnceBack, wireDesk } from './kit'
import './people'
import './registry'
import './cards'
import './money'
import './catalogue'
import './content'
import './system'

wireDesk()
admListEvents()
readOnceBack()
followNews()

export { refreshAdminNeed, updateAdminBadge } from './tab/badge'
export { renderAdminTab } from './tab/tab'
export { openAlerts as adminAlertsSheet } from './money/alerts'
