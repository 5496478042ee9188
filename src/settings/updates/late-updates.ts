import { late } from '../../core/late'
import { toast } from '../../core/ui/toast'

const updates = late(() => import('./offer'))
export const loadUpdates = updates.load

/** Shows the update prompt at a tap. */
export const openUpdatePrompt = updates.task('showPrompt')

/** The server has refused a request of this build: the reason is told at once, the prompt comes when the screen is free. */
export function showUpdateBanner(reason: string): void {
  toast(reason)
  loadUpdates().then(
    ({ offerAfterRefusal }) => offerAfterRefusal(reason),
    () => {
      /* the reason was told */
    },
  )
}
