import { join, steps } from '../steps'
import { tellFailure } from '../../core/failures'
import { api } from '../../core/net/api'
import { toast } from '../../core/ui/toast'

async function storyMute(user_id: number, on: boolean): Promise<void> {
  try {
    await api('/stories/mute', { method: 'POST', body: { user_id, on } })
  } catch (failure) {
    return tellFailure(failure, 'خطا')
  }
  toast(on ? 'استوری‌هایش بی‌صدا شد — آخرِ ردیف می‌آیند' : 'استوری‌هایش دوباره در ردیف است')
  await steps.loadStoriesBar()
}

join({ storyMute })
