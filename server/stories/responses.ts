// What people give back to a story: that they have seen it, reactions, votes and sealed answers; and what its owner gets to read of them.
import { accountOf } from '../accounts/accounts'
import { cardOf } from '../accounts/privacy'
import { api, done, Refusal } from '../ground/api'
import { bodyOf, idIn, maybe, oneOf, text, whole, type Check } from '../ground/checks'
import { seconds } from '../ground/clock'
import { tell } from '../ground/realtime'
import { askedStory } from './audience'
import { addAnswer, type StoredStory } from './records'
import { pollsOf } from './story-view'

function saw({ views }: StoredStory, viewer: number, emoji?: string): void {
  views[viewer] = { at: seconds(), ...views[viewer], ...(emoji && { emoji }) }
}

api.post('/stories/:id/view', async c => {
  const { me, story } = askedStory(c)
  const { emoji } = await bodyOf(c, { emoji: maybe(text(20)) })
  if (story.owner !== me.id) saw(story, me.id, emoji)
  return done(c)
})

function needElement({ elements }: StoredStory, el: number, kind: 'poll' | 'question'): void {
  if (elements[el]?.t !== kind) throw new Refusal('این بخش از استوری پیدا نشد', 404)
}

api.post('/stories/:id/vote', async c => {
  const { me, story } = askedStory(c, 'others')
  const { el, choice } = await bodyOf(c, { el: whole(), choice: oneOf(0, 1) })
  needElement(story, el, 'poll')
  const votes = (story.votes[el] ??= {})
  // The first vote stays; one that is repeated after a lost answer gets the tallies.
  votes[me.id] ??= choice
  saw(story, me.id)
  return c.json({ polls: pollsOf(story, me.id) })
})

/** The JSON text of a sealed part: only texts, under just these names. */
const sealed =
  (most: number, ...names: string[]): Check<string> =>
  value => {
    const json = text(most, 1)(value)
    let parts: unknown
    try {
      parts = JSON.parse(json)
    } catch {
      /* refused below */
    }
    const whole =
      typeof parts === 'object' &&
      parts &&
      Object.keys(parts).sort().join() === [...names].sort().join() &&
      Object.values(parts).every(part => typeof part === 'string')
    if (!whole) throw new Refusal('پاسخ فقط رمزشده پذیرفته می‌شود')
    return json
  }

api.post('/stories/:id/answer', async c => {
  const { me, story } = askedStory(c, 'others')
  const { el, ...answer } = await bodyOf(c, {
    el: whole(),
    body: sealed(4000, 'iv', 'ct'),
    key: sealed(1000, 'eph', 'iv', 'wk'),
  })
  needElement(story, el, 'question')
  // Sent again after a lost yes, it is the same to the letter.
  if (story.answers.some(({ body, user_id }) => body === answer.body && user_id === me.id)) return done(c)
  addAnswer(story, { ...answer, el, user_id: me.id, created_at: seconds() })
  saw(story, me.id)
  tell(story.owner, 'story:answer', { story_id: story.id })
  return done(c)
})

/** A person in the owner's lists; nobody for an account that is gone. */
function personIn(owner: number, id: number): { user_id: number; display_name: string; avatar: string }[] {
  const account = accountOf(id)
  if (!account) return []
  const { display_name, avatar } = cardOf(owner, account)
  return [{ user_id: id, display_name, avatar }]
}

api.get('/stories/:id/views', c => {
  const { me, story } = askedStory(c, 'own')
  const views = Object.entries(story.views)
    .sort(([, a], [, b]) => b.at - a.at)
    .flatMap(([id, { at, emoji }]) =>
      personIn(me.id, Number(id)).map(person => ({
        ...person,
        viewed_at: at,
        emoji,
        votes: Object.entries(story.votes).flatMap(([el, votes]) =>
          votes[Number(id)] === undefined ? [] : [{ el: Number(el), choice: votes[Number(id)] }],
        ),
      })),
    )
  return c.json({ views })
})

api.get('/stories/:id/answers', c => {
  const { me, story } = askedStory(c, 'own')
  return c.json({
    answers: story.answers
      .toReversed()
      .flatMap(({ el: _el, ...answer }) => personIn(me.id, answer.user_id).map(person => ({ ...answer, ...person }))),
  })
})

api.delete('/stories/:id/answers/:answer', c => {
  const { story } = askedStory(c, 'own')
  const id = idIn(c, 'answer')
  story.answers = story.answers.filter(answer => answer.id !== id)
  return done(c)
})
