// What somebody gives back to another's story: reactions, replies and votes.
import type { PollTally, Story, Viewer } from '../types'
import { dmTo } from './direct-message'
import { burst, storyFloat, storySent } from './feedback'
import { standStill } from './stand-still'
import { join, steps } from '../steps'
import { redrawElement } from '../viewer/page'
import { keepReplyDraft, replyDraft } from '../viewer/reply-drafts'
import { $, $$ } from '../../core/dom'
import { tellFailure, wordsOf } from '../../core/failures'
import { api, type ApiError } from '../../core/net/api'
import { askTwice } from '../../core/net/ask-twice'
import { haptic } from '../../core/shell'
import { wordsIn } from '../../core/text'
import { toast } from '../../core/ui/toast'

/** What is on its way: a double tap sends it once. */
const leaving = new Set<string>()

/** Over a bad link it takes a while: what was tapped shows that it is on its way. */
async function sendOnce(what: string, work: () => Promise<void>, tapped?: Element | null): Promise<void> {
  if (leaving.has(what)) return
  leaving.add(what)
  tapped?.setAttribute('aria-busy', 'true')
  try {
    await work()
  } finally {
    leaving.delete(what)
    tapped?.removeAttribute('aria-busy')
  }
}

/** Shows which reaction is given, if that story is still on screen. */
function mark(viewer: Viewer, story: Story, emoji: Story['my_emoji']): void {
  story.my_emoji = emoji
  if (viewer.closed || viewer.story() !== story) return
  for (const one of $$('[data-emoji]', viewer.page)) {
    const chosen = one.dataset.emoji === emoji
    one.setAttribute('aria-pressed', String(chosen))
    one.classList.toggle('liked', chosen)
  }
}

async function react(viewer: Viewer, emoji: string, button?: HTMLElement): Promise<void> {
  if (viewer.own()) return
  const { user } = viewer.group()
  const story = viewer.story()
  const { root, page } = viewer
  const before = story.my_emoji
  if (button) storyFloat(root, emoji, button, viewer.calm)
  else burst(page, emoji)
  mark(viewer, story, emoji)
  haptic()
  await sendOnce(`${story.id} ${emoji}`, async () => {
    const stored = await api(`/stories/${story.id}/view`, { method: 'POST', body: { emoji } }).then(
      () => true,
      () => false /* the message tells it as well */,
    )
    try {
      if (await dmTo(user, story, emoji)) storySent(root, 'واکنش ارسال شد')
    } catch (failure) {
      if (!stored && story.my_emoji === emoji) mark(viewer, story, before)
      if (wordsOf(failure)) toast('ارسال واکنش ناموفق بود')
    }
  })
}

async function sendReply(viewer: Viewer): Promise<void> {
  const field = $<HTMLInputElement>('#svReply', viewer.page)
  const text = field && wordsIn(field.value)
  if (!field || !text) return
  const { user } = viewer.group()
  const story = viewer.story()
  await sendOnce(
    `${story.id} reply`,
    () =>
      standStill(viewer, async () => {
        try {
          if (!(await dmTo(user, story, text))) return
        } catch (failure) {
          if (wordsOf(failure)) toast('ارسال نشد')
          return
        }
        if (replyDraft(story.id).trim() === text) keepReplyDraft(story.id)
        // What was written meanwhile stays.
        if (field.value.trim() === text) {
          field.value = ''
          // Nowhere, the focus would take the viewer's keys along.
          if (document.activeElement === field) viewer.root.focus({ preventScroll: true })
        }
        storySent(viewer.root, 'ارسال شد')
      }),
    $('.sv-reply > :last-child', viewer.page),
  )
}

async function vote(viewer: Viewer, at: number, choice: 0 | 1): Promise<void> {
  if (viewer.own()) return steps.openSeenSheet(viewer, 'votes')
  const story = viewer.story()
  if (typeof story.polls?.[at]?.mine === 'number') return
  await sendOnce(
    `${story.id} vote ${at}`,
    () =>
      standStill(viewer, async () => {
        try {
          story.polls = await askTwice(() => cast(story, at, choice))
        } catch (failure) {
          const { offline, timeout } = failure as ApiError
          // It may have arrived all the same: then another tap shows it.
          if (offline || timeout) return toast('جوابی از سرور نیامد — برای ثبتِ رأی دوباره بزن')
          return tellFailure(failure, 'ثبت نشد')
        }
        if (!redrawElement(viewer, story, at)) return
        haptic()
        burst(viewer.page, '🗳️')
      }),
    $(`[data-el="${at}"] [data-choice="${choice}"]`, viewer.page),
  )
}

async function cast({ id }: Story, el: number, choice: 0 | 1): Promise<Record<number, PollTally>> {
  return (
    await api<{ polls: Record<number, PollTally> }>(`/stories/${id}/vote`, { method: 'POST', body: { el, choice } })
  ).polls
}

join({ react, sendReply, vote })
