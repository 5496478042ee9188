// The menu of the story on screen, and what it does to one's own.
import type { Story, StoryGroup, Viewer } from '../types'
import { erase } from './sheets'
import { standStill } from './stand-still'
import { SV_IC } from '../icons'
import { svAnchor } from '../row/hold'
import { join, steps } from '../steps'
import { app } from '../../core/app'
import { tellFailure } from '../../core/failures'
import { MI } from '../../core/ui/icons'
import { showCtx, type ContextMenuItem } from '../../core/ui/menu'
import { uiConfirm } from '../../core/ui/questions'
import { toast } from '../../core/ui/toast'

function storyMenu(viewer: Viewer, button: HTMLElement): void {
  const items = viewer.own() ? ownItems(viewer) : othersItems(viewer)
  void standStill(viewer, () =>
    showCtx(
      items.map(([label, action, kind, icon]) => [label, () => void standStill(viewer, action), kind, icon!] as const),
      null,
      svAnchor(button),
    ),
  )
}

function ownItems(viewer: Viewer): ContextMenuItem[] {
  const story = viewer.story()
  const {
    options,
    options: { highlight, title = '' },
  } = viewer
  const { id, type, file_path } = story
  return [
    ['افزودن به هایلایت', () => steps.addToHighlightSheet(story), '', MI.star],
    ...(highlight
      ? ([
          ['برداشتن از این هایلایت', () => takeOut(viewer, story, highlight), '', MI.trash],
          [
            'تغییرِ نامِ هایلایت',
            () =>
              steps.renameHighlight(highlight, title, name => {
                options.title = name
                if (!viewer.closed) viewer.drawAgain()
              }),
            '',
            MI.edit,
          ],
        ] satisfies ContextMenuItem[])
      : []),
    ...(type === 'text'
      ? []
      : ([
          // Not awaited: saving a long video would hold the story for minutes, and the saving tells by itself how it went.
          [
            'ذخیره در گالری',
            () =>
              void app.saveSharedItem({
                id,
                type,
                file_path,
                file_name: `vesk-story-${id}.${type === 'video' ? 'mp4' : 'jpg'}`,
              }),
            '',
            SV_IC.save,
          ],
        ] satisfies ContextMenuItem[])),
    shareItem(viewer, story),
    ...(highlight
      ? []
      : ([['دوستانِ نزدیک', () => steps.closeFriendsSheet(), '', MI.star]] satisfies ContextMenuItem[])),
    ['حذفِ استوری', () => remove(viewer, story), 'danger', MI.trash],
  ]
}

function othersItems(viewer: Viewer): ContextMenuItem[] {
  const { user, muted } = viewer.group()
  const afterClose = (work: () => unknown) => () => {
    viewer.close()
    void work()
  }
  return [
    shareItem(viewer, viewer.story()),
    [
      muted ? 'صدادار کردنِ استوری‌ها' : 'بی‌صدا کردنِ استوری‌ها',
      afterClose(() => steps.storyMute(user.id, !muted)),
      '',
      MI.mute,
    ],
    ['دیدنِ پروفایل', afterClose(() => app.openUserProfile(user.id)), '', MI.select],
  ]
}

function shareItem(viewer: Viewer, story: Story): ContextMenuItem {
  return [
    'هم‌رسانی در چت',
    () => {
      viewer.close()
      steps.shareStoryPicker(story)
    },
    '',
    MI.forward,
  ]
}

async function takeOut(viewer: Viewer, story: Story, highlight: number): Promise<void> {
  const group = viewer.group()
  try {
    await erase(`/highlights/${highlight}/items/${story.id}`)
  } catch (failure) {
    return tellFailure(failure, 'خطا')
  }
  toast('برداشته شد')
  drop(viewer, group, story)
}

/** A story goes from the screen only when it has gone for everybody. */
async function remove(viewer: Viewer, story: Story): Promise<void> {
  const group = viewer.group()
  if (!(await uiConfirm('این استوری حذف شود؟', { danger: true }))) return
  try {
    await erase(`/stories/${story.id}`)
  } catch (failure) {
    return tellFailure(failure, 'خطا')
  }
  drop(viewer, group, story, true)
}

/** Takes the story out of what is being played. `stay`: after the last one, the one before it is shown. */
function drop(viewer: Viewer, group: StoryGroup, story: Story, stay = false): void {
  const { stories } = group
  const at = stories.indexOf(story)
  if (at >= 0) stories.splice(at, 1)
  if (viewer.closed) return void steps.loadStoriesBar()
  if (viewer.group() !== group || at < 0) return
  if (!stories.length) {
    viewer.groups.splice(viewer.gi, 1)
    return viewer.close()
  }
  if (at < viewer.idx) viewer.idx--
  if (stay) viewer.idx = Math.min(viewer.idx, stories.length - 1)
  viewer.drawAgain()
}

join({ storyMenu })
