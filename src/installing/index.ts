import { announce } from '../core/announce'
import { offer } from '../core/app'
import { keepBrowserOffer } from './browser-offer'
import { lookAgain, passInstallGate, room, showInstallGate } from './gate'

const installing = { showInstallGate, passInstallGate, mirrorSheet: room.task('mirrorSheet') }
type Offered = typeof installing
declare module '../core/app' {
  interface App extends Offered {}
}
offer(installing)

keepBrowserOffer()
announce({ onConfig: lookAgain, late: async () => (await room.load()).offerInstalling() })
