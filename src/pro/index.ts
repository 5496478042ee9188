import { announce } from '../core/announce'
import { offer } from '../core/app'
import { uncover } from '../core/frame/uncover'
import { late } from '../core/late'

const room = late(() => import('./room'))

const pro = {
  openProPage: room.task('openProPage'),
  openProGift: room.task('openProGift'),
  refreshProSlot: async () => (await room.load()).refreshProSlot(),
  proWhere: async () => (await room.load()).proWhere(),
  /** Why a file of this size can't be sent this month; nothing when it can. */
  volumeRefusal: (bytes: number): Promise<string> =>
    room.load().then(
      ({ volumeRefusal }) => volumeRefusal(bytes),
      () => '' /* the server decides */,
    ),
  /** Explains it where its limit was met. */
  proLimitNudge: room.task('proLimitNudge'),
  /** Offers to give it to somebody whose limit was met. */
  proGiftNudge: async (...whom: Parameters<typeof import('./room').proGiftNudge>) =>
    (await room.load()).proGiftNudge(...whom),
  proPeerPaint: async (...page: Parameters<typeof import('./room').proPeerPaint>) =>
    (await room.load()).proPeerPaint(...page),
}
type Offered = typeof pro
declare module '../core/app' {
  interface App extends Offered {}
}
offer(pro)

announce({
  late: room.load,
  events: { 'pro:notice': async (notice: never) => (await room.load()).proOnNotice(notice) },
  destinations: { openPro: () => uncover(pro.openProPage) },
})
