import './audience'
import './highlights'
import './publishing'
import './responses'
