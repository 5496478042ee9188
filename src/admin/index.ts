import { announce } from '../core/announce'
import { offer } from '../core/app'
import { appRoot } from '../core/dom'
import { late } from '../core/late'
import { S } from '../core/state'

/** Nobody but the staff loads any of it. */
const room = late(() =>
  import('./console').catch(() => import('./console?spare') as Promise<typeof import('./console')>),
)
const isStaff = (): boolean => !S.guest && S.me?.role === 'admin'

const staff = {
  /** The alerts of one kind, or all. */
  adminAlertsSheet: room.task('adminAlertsSheet'),
}
type Offered = typeof staff
declare module '../core/app' {
  interface App extends Offered {}
}
offer(staff)

announce({
  sections: {
    admin: {
      draw: view => {
        if (isStaff()) room.page('renderAdminTab')(view)
      },
    },
  },
  late: async () => {
    if (isStaff()) await room.load()
  },
  onSection: tab => {
    appRoot.classList.toggle('area-admin', tab === 'admin' && isStaff())
    if (tab !== 'home' || !isStaff()) return
    void room.load().then(({ updateAdminBadge, refreshAdminNeed }) => {
      updateAdminBadge()
      void refreshAdminNeed()
    })
  },
})
