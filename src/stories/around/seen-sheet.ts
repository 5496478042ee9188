// Who has seen one's own story, and what they gave back. Answers are opened here, on this device.
import type { SeenTab, Story, Viewer } from '../types'
import { layOver, type OverStory } from './over-story'
import { answerRows, choiceOf, viewRows, voteRows, type StoryAnswer, type StoryView } from './seen-rows'
import { join } from '../steps'
import { redrawElement } from '../viewer/page'
import { app } from '../../core/app'
import { IS_EN } from '../../core/build'
import { $ } from '../../core/dom'
import { tellFailure } from '../../core/failures'
import { faNum } from '../../core/format'
import { element, fill, html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { guardTap } from '../../core/ui/guard'
import { uiConfirm } from '../../core/ui/questions'
import { failedState, skeletonRows } from '../../core/ui/states'
import './seen-sheet.css'

const CLOSES_PX = 90

/** In English these words begin in lower case after a number, and one of them asks for an answer. */
const [VIEWS, REACTIONS, VOTES, ANSWERS] = IS_EN
  ? (['Views', 'Reactions', 'Votes', 'Answers'] as const)
  : (['بازدید', 'واکنش', 'رأی', 'پاسخ'] as const)

/** What the server has told; a list is missing until it has come. */
interface Seen {
  views?: StoryView[]
  answers?: StoryAnswer[]
}
interface Tab {
  key: SeenTab
  label: string
  count?: number | undefined
  draw: () => Markup | undefined
}

function tabsOf({ elements = [], view_count, answer_count }: Story, { views, answers }: Seen): Tab[] {
  const at = elements.findIndex(one => one?.t === 'poll')
  const poll = elements[at]
  const reacted = views?.filter(({ emoji }) => emoji)
  const voters = views?.filter(view => choiceOf(view, at) !== undefined)
  return [
    {
      key: 'views',
      label: VIEWS,
      count: views?.length ?? view_count,
      draw: () => views && viewRows(views, 'هنوز کسی ندیده'),
    },
    {
      key: 'reacts',
      label: REACTIONS,
      count: reacted?.length,
      draw: () => reacted && viewRows(reacted, 'هنوز واکنشی نیامده'),
    },
    ...(poll?.t === 'poll'
      ? [
          {
            key: 'votes' as const,
            label: VOTES,
            count: voters?.length,
            draw: () => voters && voteRows(voters, at, poll),
          },
        ]
      : []),
    ...(elements.some(one => one?.t === 'question')
      ? [
          {
            key: 'answers' as const,
            label: ANSWERS,
            count: answers?.length ?? answer_count,
            draw: () => answers && answerRows(answers),
          },
        ]
      : []),
  ]
}

async function openSeenSheet(viewer: Viewer, asked: SeenTab = 'views'): Promise<void> {
  if ($('.sv-seen', viewer.root)) return
  const story = viewer.story()
  const seen: Seen = {}
  const layer = element<OverStory>(html`
    <div class="sheet sv-seen" role="dialog" aria-modal="true" aria-label="بازدید‌کننده‌ها" tabindex="-1">
      <div class="grab"></div>
      <div class="segment" role="tablist"></div>
      <div class="seen-list"></div>
    </div>
  `)
  const scrim = element(html`
    <div class="sv-scrim"></div>
  `)
  const strip = $('.segment', layer)!
  const list = $('.seen-list', layer)!
  let current = asked
  let loading = true

  const draw = (): void => {
    const tabs = tabsOf(story, seen)
    const shown = tabs.find(({ key }) => key === current) ?? tabs[0]!
    const focused = strip.contains(document.activeElement)
    fill(
      strip,
      html`
        ${tabs.map(
          ({ key, label, count }) => html`
            <button role="tab" data-tab="${key}" aria-selected="${String(key === shown.key)}">
              ${label}
              ${
                count !== undefined &&
                html`
                  ${' '}
                  <small class="ltr">${faNum(count)}</small>
                `
              }
            </button>
          `,
        )}
      `,
    )
    if (focused) $('[aria-selected="true"]', strip)?.focus()
    fill(list, shown.draw() ?? (loading ? skeletonRows(5) : failedState()))
  }
  const load = async (): Promise<void> => {
    loading = true
    draw()
    const asks = tabsOf(story, seen).some(({ key }) => key === 'answers')
    const [views, answers] = await Promise.all([
      api<{ views: StoryView[] }>(`/stories/${story.id}/views`).catch(() => undefined),
      asks
        ? api<{ answers: StoryAnswer[] }>(`/stories/${story.id}/answers`)
            .then(({ answers }) => Promise.all(answers.map(opened)))
            .catch(() => undefined)
        : undefined,
    ])
    Object.assign(seen, views, answers && { answers })
    loading = false
    if (layer.isConnected) draw()
  }
  const remove = async (id: number): Promise<void> => {
    if (!(await uiConfirm('این پاسخ حذف شود؟', { danger: true }))) return
    try {
      await api(`/stories/${story.id}/answers/${id}`, { method: 'DELETE' })
    } catch (failure) {
      return tellFailure(failure, 'خطا')
    }
    seen.answers = seen.answers!.filter(answer => answer.id !== id)
    story.answer_count = seen.answers.length
    story.elements?.forEach((one, at) => {
      if (one?.t === 'question') redrawElement(viewer, story, at)
    })
    if (layer.isConnected) draw()
  }

  layer.onclick = ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('button')
    if (!button) return
    const { tab, do: action } = button.dataset
    const id = Number(button.closest<HTMLElement>('[data-answer]')?.dataset.answer)
    const answer = seen.answers?.find(one => one.id === id)
    if (tab) {
      current = tab as SeenTab
      layer.scrollTop = 0
      draw()
    } else if ('retry' in button.dataset) void load()
    else if (answer && action === 'delete') void guardTap(button, () => remove(id))
    else if (answer) void guardTap(button, () => app.openPersonChat(answer.user_id, () => viewer.close()), 'باز نشد')
  }
  scrim.onclick = () => layer._shut?.()
  pullsDown(layer)
  layOver(viewer, layer, scrim)
  await load()
}

async function opened(answer: StoryAnswer): Promise<StoryAnswer> {
  if (!S.e2eeReady) return answer
  try {
    return { ...answer, text: await app.E2EE.decrypt(answer.body, answer.key) }
  } catch {
    return answer /* sealed for a key that isn't here */
  }
}

/** By its handle or its tabs the sheet follows the finger down, and goes when it was pulled far enough. */
function pullsDown(layer: OverStory): void {
  layer.onpointerdown = ({ target, pointerId, clientY: from }) => {
    if (!(target as Element).closest('.grab, .segment')) return
    const lifted = new AbortController()
    const { signal } = lifted
    const end = (far: boolean): void => {
      lifted.abort()
      layer.style.transform = ''
      if (far) layer._shut?.()
    }
    addEventListener(
      'pointermove',
      event => {
        if (event.pointerId === pointerId) layer.style.transform = `translateY(${Math.max(0, event.clientY - from)}px)`
      },
      { signal },
    )
    addEventListener(
      'pointerup',
      event => {
        if (event.pointerId === pointerId) end(event.clientY - from > CLOSES_PX)
      },
      { signal },
    )
    addEventListener('pointercancel', () => end(false), { signal })
  }
}

join({ openSeenSheet })
