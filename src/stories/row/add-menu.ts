import { join, steps } from '../steps'
import { app } from '../../core/app'
import { MI, SET_IC } from '../../core/ui/icons'
import { showCtx } from '../../core/ui/menu'

/** The ways to begin a story. */
function storyAddMenu(): void {
  const open = (file: File): void => steps.openStoryCreator(file)
  showCtx([
    ['عکس یا ویدیو', () => app.pickFile('image/*,video/*', open), '', SET_IC.image],
    ['دوربین', () => app.pickFile('image/*', open, false, 'environment'), '', SET_IC.cam],
    ['استوریِ رنگی (متن)', () => steps.openStoryCreator(), '', MI.edit],
    ['دوستانِ نزدیک', () => void steps.closeFriendsSheet(), '', MI.star],
  ])
}

join({ storyAddMenu })
