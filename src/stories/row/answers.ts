import { groupAt } from './groups'
import { steps } from '../steps'
import { S } from '../../core/state'
import { toast } from '../../core/ui/toast'

/** Somebody has answered the question on one's own story: a tap on the notice leads to the answers. */
export function hearAnswer({ story_id: focus }: { story_id: number }): void {
  toast('یک نفر به سؤالِ استوری‌ات جواب داد 💬', {
    onTap: async () => {
      await steps.loadStoriesBar()
      const own = groupAt(S.me?.id)
      if (own >= 0) steps.openStoryViewer(S.storyGroups!, own, { focus, seen: 'answers' })
    },
  })
}
