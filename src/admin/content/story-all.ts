import { app } from '../../core/app'
import { MI } from '../../core/ui/icons'
import { showCtx } from '../../core/ui/menu'

/** A story that everybody sees: the maker opens with that choice lit. */
export function adminStoryAllSheet(): void {
  showCtx([
    [
      'عکس یا ویدیو',
      () => app.pickFile('image/*,video/*', file => void app.openStoryCreator(file, { everyone: true })),
      '',
      MI.select,
    ],
    ['استوریِ رنگی (متن)', () => void app.openStoryCreator(undefined, { everyone: true }), '', MI.edit],
  ])
}
