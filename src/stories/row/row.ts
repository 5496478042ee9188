// The row of circles above the chat list: one's own first, then everybody who has stories.
import type { StoryGroup } from '../types'
import { join, steps } from '../steps'
import { groupAt, playFrom } from './groups'
import { storyHold, svAnchor } from './hold'
import { storyPeek } from './peek'
import { $ } from '../../core/dom'
import { element, html, nodes, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import { I, MI } from '../../core/ui/icons'
import { showCtx } from '../../core/ui/menu'
import { toast } from '../../core/ui/toast'
import './row.css'

let reading = 0

async function loadStoriesBar(): Promise<void> {
  const newest = ++reading, me = S.me?.id
  const groups = await api<{ story_groups?: StoryGroup[] }>('/stories').then(
    ({ story_groups }) => Array.isArray(story_groups) ? story_groups : [],
    () => S.storyGroups ?? [])
  // An older answer must not undo a newer one, nor show one account's people to another.
  if (newest !== reading || S.me?.id !== me) return
  S.storyGroups = groups
  const row = $('#storiesBar')
  if (row) draw(row, groups)
}

function draw(row: HTMLElement, groups: StoryGroup[]): void {
  const at = row.scrollLeft
  row.replaceChildren(ownCircle(), ...groups.filter(({ user }) => user.id !== S.me?.id).map(circle))
  row.scrollLeft = at
  steps.storyUpPaint?.()
}

const ownAt = (): number => groupAt(S.me?.id)

function ownCircle(): HTMLElement {
  const { display_name: title, avatar } = S.me ?? {}, has = ownAt() >= 0
  const circle = element(html`<div id="myStory" class="story${has && ' unseen'}"><button class="story-tap" aria-label="استوری شما">
    <span class="story-ring">${avatarHtml({ title, avatar })}</span><span class="story-name one-line">استوری شما</span></button>${
    !has && html`<button class="story-add" aria-label="استوری جدید">${I.plus}</button>`}</div>`)
  const tap = $('.story-tap', circle)!
  tap.onclick = () => {
    const sending = steps.storyUp?.()
    if (sending?.failed) steps.storyUpMenu(tap)
    else if (ownAt() >= 0) playFrom(S.me?.id)
    else if (sending) toast('استوری‌ات در حال ارسال است…')
    else steps.storyAddMenu()
  }
  storyHold(tap, () => showCtx([
    ['استوریِ جدید', () => steps.storyAddMenu(), '', MI.edit],
    ...ownAt() >= 0 ? [['دیدنِ استوری‌ام', () => playFrom(S.me?.id), '', MI.select] as const] : [],
    ['دوستانِ نزدیک', () => void steps.closeFriendsSheet(), '', MI.star],
  ], null, svAnchor(tap)))
  const add = $('.story-add', circle)
  if (add) add.onclick = () => steps.storyAddMenu()
  return circle
}

/** Another person's circle. */
export function storyPill({ user, all_viewed, close, muted }: StoryGroup): Markup {
  const name = user.display_name
  return html`<button class="story${!all_viewed && ' unseen'}${!all_viewed && close && ' close'}${muted && ' muted'}" data-user="${user.id}" aria-label="استوریِ ${name}${!all_viewed && ' — دیده نشده'}">
    <span class="story-ring">${avatarHtml({ title: name, avatar: user.avatar })}</span><bdi class="story-name one-line">${name}</bdi></button>`
}

function circle(group: StoryGroup): HTMLElement {
  const pill = nodes(storyPill(group)).firstElementChild as HTMLElement, { id } = group.user
  pill.onclick = () => playFrom(id)
  storyHold(pill, () => {
    const now = S.storyGroups?.[groupAt(id)]
    if (now) storyPeek(now)
  })
  return pill
}

join({ loadStoriesBar })
