import { offer } from '../core/app'
import { xrayReady } from './xray-ready'

const vpn = { xrayReady }
type Offered = typeof vpn
declare module '../core/app' { interface App extends Offered {} }
offer(vpn)
