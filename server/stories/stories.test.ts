// @vitest-environment node
import { beforeEach, expect, test } from 'vitest'
import type { Story, StoryElement, StoryGroup } from '../../src/stories/types'
import { accountOf } from '../accounts/accounts'
import { sealed, Someone } from '../chats/chat.fixture'
import '../chats'
import '.'
import { ask, restart, trialServer } from '../ground/trial'

trialServer()

/**
 * The length of a day in milliseconds, 24 × 60 × 60 × 1000, as the clock control takes it.
 */
const DAY = 86_400_000
/**
 * Both parts have exactly the names that the answer route demands, with texts as values. It looks
 * at this shape alone, so the same filler does for every name.
 */
const ANSWER = {
  body: JSON.stringify({ iv: 'AAAA', ct: 'AAAA' }),
  key: JSON.stringify({ eph: 'AAAA', iv: 'AAAA', wk: 'AAAA' }),
}
/**
 * Two options, so the choices that can be voted for are 0 and 1.
 */
const POLL: StoryElement = { t: 'poll', x: 0.5, y: 0.4, q: '', o: ['آره', 'نه'] }
const QUESTION: StoryElement = { t: 'question', x: 0.5, y: 0.7, q: 'از من بپرس', c: 1 }
/**
 * A kind that `StoryElement` doesn't know, hence the cast by way of `unknown`. It has to survive
 * publishing, because votes and answers name an element by its place in the list.
 */
const UNKNOWN = { t: 'hologram', x: 0.1, y: 0.1 } as unknown as StoryElement

/**
 * Goes up before each test, so the names differ from one test to the next: sara1, then sara2.
 */
let count = 0
let sara: Someone
let reza: Someone
let mina: Someone
let stranger: Someone

// `Promise.all` keeps the order of the names, whichever account is ready first, so each variable
// gets its own person.
beforeEach(async () => {
  count++
  ;[sara, reza, mina, stranger] = (await Promise.all(
    ['sara', 'reza', 'mina', 'stranger'].map(name => Someone.called(`${name}${count}`)),
  )) as [Someone, Someone, Someone, Someone]
  // Sara has written to two of them; the stranger has only written to her.
  for (const friend of [reza, mina]) await sara.send(await sara.chatWith(friend), sealed('hi', sara, friend))
  // Only this direction: Sara never writes back, and that is what keeps her stories for 'all' from
  // the stranger.
  await stranger.send(await stranger.chatWith(sara), sealed('hi', sara, stranger))
})

async function upload(who: Someone, name = 'story.jpg'): Promise<string> {
  const form = new FormData()
  // Random content gives each upload bytes of its own.
  form.append('file', new File([Math.random().toString()], name))
  return (await ask<{ file_path: string }>('POST /upload', { as: who, body: form })).body.file_path
}

/**
 * Whatever is in `more` comes last and so replaces the defaults. Publishing answers 204 without a
 * body, so the new story is read back from the owner's list, whose first entry has to be the
 * newest.
 */
async function publish(who: Someone, more: object = {}): Promise<Story> {
  const file_path = await upload(who)
  expect(
    await who.ask('POST /stories', { file_path, type: 'image', audience: 'all', elements: [], notify: false, ...more }),
  ).toMatchObject({ status: 204 })
  return (await who.ask<{ stories: Story[] }>('GET /stories/mine')).stories[0]!
}

const groups = async (who: Someone): Promise<StoryGroup[]> =>
  (await who.ask<{ story_groups: StoryGroup[] }>('GET /stories')).story_groups
/**
 * The ids in the order of the row, so that tests can compare the order too.
 */
const owners = async (who: Someone): Promise<number[]> => (await groups(who)).map(({ user }) => user.id)

test('a story is seen by whom its author knows, the one for close friends by these alone, and neither across a block', async () => {
  // No account has the id 999,999, so one close friend is left of the two that are sent.
  await sara.ask('POST /stories/close-friends', { ids: [mina.user.id, 999_999] })
  expect((await sara.ask<{ users: unknown[] }>('GET /stories/close-friends')).users).toHaveLength(1)
  const open = await publish(sara)
  const close = await publish(sara, { audience: 'close' })
  const seenBy = async (who: Someone): Promise<number[]> =>
    (await groups(who)).flatMap(({ stories }) => stories.map(({ id }) => id))
  // Within a group the older story comes first, the other way round than in the owner's own list.
  expect(await seenBy(mina)).toEqual([open.id, close.id])
  // One story for close friends is enough to mark the whole group as close.
  expect((await groups(mina))[0]).toMatchObject({ close: true, all_viewed: false })
  expect(await seenBy(reza)).toEqual([open.id])
  expect(await seenBy(stranger)).toEqual([])
  // The story is looked up before the body is read, so the empty body doesn't matter here: Reza
  // gets the 404 of a story that isn't there for him.
  for (const question of ['view', 'vote', 'answer'])
    expect((await reza.ask(`POST /stories/${close.id}/${question}`, {})).status, question).toBe(404)
  // The block also outweighs being a close friend: both stories disappear for Mina.
  await sara.ask('POST /blocks', { user_id: mina.user.id })
  expect(await seenBy(mina)).toEqual([])
})

test('only an administrator publishes for everybody, and everybody is told', async () => {
  const story = { file_path: await upload(sara), type: 'image', audience: 'everyone', notify: true }
  expect((await sara.ask('POST /stories', story)).status).toBe(403)
  // Set directly on the server's account; the very same request then goes from 403 to 204.
  accountOf(sara.user.id)!.role = 'admin'
  expect((await sara.ask('POST /stories', story)).status).toBe(204)
  expect(await owners(stranger)).toEqual([sara.user.id])
  // Two stories are published with `notify`, but one push is expected below: the first went out
  // while the stranger was still connected.
  stranger.link.disconnect()
  await sara.ask(`DELETE /stories/${(await groups(sara))[0]!.stories[0]!.id}`)
  // The body that was accepted before is refused now, because the file went away with the deleted
  // story.
  expect((await sara.ask('POST /stories', story)).status).toBe(400)
  await publish(sara, { audience: 'everyone', notify: true })
  const told = async (): Promise<string[]> =>
    (await ask<{ pushes: { user_id: number; payload: { body: string } }[] }>('GET /_control/pushes')).body.pushes
      .filter(({ user_id }) => user_id === stranger.user.id)
      .map(({ payload }) => payload.body)
  // Polled, since the push may be recorded only after the request to publish has been answered.
  await expect.poll(told).toEqual(['استوریِ تازه گذاشت'])
  // Left standing, a story for everybody would also turn up in rows that later tests expect to be
  // empty or in a certain order.
  await sara.ask(`DELETE /stories/${(await groups(sara))[0]!.stories[0]!.id}`)
})

// Each case is a function, because the people who upload exist only once `beforeEach` has run,
// after this table is built.
test.each([
  ['a file of somebody else', async () => ({ file_path: await upload(mina) })],
  [
    'a layer of somebody else',
    async () => ({ elements: [{ t: 'img', x: 0.5, y: 0.5, w: 1, h: 1, p: await upload(mina) }] }),
  ],
  [
    'a layer whose path is a list',
    async () => ({ elements: [{ t: 'img', x: 0.5, y: 0.5, w: 1, h: 1, p: [await upload(sara)] }] }),
  ],
  ['two polls', () => ({ elements: [POLL, POLL] })],
  ['a poll with one option', () => ({ elements: [{ ...POLL, o: ['آره'] }] })],
  [
    'a link that runs a script',
    () => ({ elements: [{ t: 'link', x: 0.5, y: 0.5, url: 'javascript:alert(1)', label: 'x' }] }),
  ],
])('%s makes no story', async (_, wrong) => {
  // Without the last spread this would be a good story of Sara's own file, so the refusal comes
  // from the one thing that the case replaces.
  expect(
    (
      await sara.ask('POST /stories', {
        file_path: await upload(sara),
        type: 'image',
        audience: 'all',
        ...(await wrong()),
      })
    ).status,
  ).toBe(400)
  expect(await groups(sara)).toEqual([])
})

test('an element that is nested without end is refused like any other wrong one', async () => {
  // Well-formed JSON, 20,000 lists deep, put together as text so that nothing on the test's side
  // has to walk through the nesting.
  const body = `{"file_path":"${await upload(sara)}","type":"image","audience":"all","elements":[${'['.repeat(20_000)}${']'.repeat(20_000)}]}`
  expect((await sara.ask('POST /stories', new TextEncoder().encode(body))).status).toBe(400)
})

test("the row: one's own first, then the unseen, then the seen, and the muted last", async () => {
  // A story for 'all' reaches those its author has written to. So far only Sara wrote to these
  // two, so they must write to her before their stories get into her row.
  for (const friend of [reza, mina]) await friend.send(await friend.chatWith(sara), sealed('hi', sara, friend))
  await stranger.send(await stranger.chatWith(sara), sealed('hi', sara, stranger))
  const seen = await publish(reza)
  await publish(stranger)
  await publish(mina)
  await publish(sara)
  await sara.ask(`POST /stories/${seen.id}/view`, {})
  await sara.ask('POST /stories/mute', { user_id: mina.user.id, on: true })
  // Sara leads though she published last, and Mina closes the row though her story is unseen:
  // muting counts for more than being new.
  expect(await owners(sara)).toEqual([sara, stranger, reza, mina].map(({ user }) => user.id))
  await sara.ask('POST /stories/mute', { user_id: mina.user.id, on: false })
  // No longer muted, Mina is among the unseen again, which leaves Reza, whose story was viewed, at
  // the end.
  expect((await owners(sara)).at(-1)).toBe(reza.user.id)
})

test("votes and answers go by an element's place, once a person; only the owner reads who saw, chose and wrote what", async () => {
  // The places are 0 for the unknown element, 1 for the poll and 2 for the question.
  const { id } = await publish(sara, { elements: [UNKNOWN, POLL, QUESTION] })
  expect((await groups(reza))[0]!.stories[0]!.elements).toEqual([UNKNOWN, POLL, QUESTION])
  expect((await reza.ask(`POST /stories/${id}/vote`, { el: 0, choice: 1 })).status).toBe(404)
  // The first vote is for 1. The second, for 0, succeeds as well but changes nothing, so both get
  // the counts [0, 1].
  for (const choice of [1, 0])
    expect(await reza.ask(`POST /stories/${id}/vote`, { el: 1, choice })).toMatchObject({
      polls: { 1: { counts: [0, 1], mine: 1 } },
    })
  // Voting is for others than the owner, who gets a 404 on her own poll.
  expect((await sara.ask(`POST /stories/${id}/vote`, { el: 1, choice: 0 })).status).toBe(404)
  await reza.ask(`POST /stories/${id}/view`, { emoji: '🔥' })
  // A view without an emoji must not wipe out the earlier one; the list below still has it.
  await reza.ask(`POST /stories/${id}/view`, {})

  // Listening starts before the answer is posted, or the event could pass unheard.
  const told = sara.hears('story:answer')
  // The words aren't JSON, so they are refused before anything is stored or the owner is told.
  expect((await reza.ask(`POST /stories/${id}/answer`, { el: 2, ...ANSWER, body: 'in plain words' })).status).toBe(400)
  expect((await reza.ask(`POST /stories/${id}/answer`, { el: 2, ...ANSWER })).status).toBe(204)
  expect(await told).toEqual({ story_id: id })

  // Reza voted twice, viewed twice and answered, yet is listed once: views are kept by the
  // viewer's id.
  expect((await sara.ask<{ views: unknown[] }>(`GET /stories/${id}/views`)).views).toMatchObject([
    { display_name: reza.user.display_name, emoji: '🔥', votes: [{ el: 1, choice: 1 }] },
  ])
  const { answers } = await sara.ask<{ answers: { id: number }[] }>(`GET /stories/${id}/answers`)
  expect(answers).toMatchObject([{ user_id: reza.user.id, ...ANSWER }])
  expect((await groups(sara))[0]!.stories[0]).toMatchObject({ view_count: 1, answer_count: 1 })
  for (const asked of [
    `GET /stories/${id}/views`,
    `GET /stories/${id}/answers`,
    `DELETE /stories/${id}/answers/${answers[0]!.id}`,
    `DELETE /stories/${id}`,
  ]) {
    expect((await reza.ask(asked)).status, asked).toBe(404)
  }
  await sara.ask(`DELETE /stories/${id}/answers/${answers[0]!.id}`)
  expect((await groups(sara))[0]!.stories[0]!.answer_count).toBe(0)
  // Its yes got lost, and somebody else has answered meanwhile.
  await mina.ask(`POST /stories/${id}/answer`, { el: 2, ...ANSWER })
  // The id of Reza's answer, deleted already, must not fit Mina's. If ids were places in the list
  // or were given out again, this repeated request would remove her answer.
  await sara.ask(`DELETE /stories/${id}/answers/${answers[0]!.id}`)
  expect((await groups(sara))[0]!.stories[0]!.answer_count).toBe(1)
})

test('a story ends after a day, also over a restart; a highlight keeps it for the same people until it lets go', async () => {
  const kept = await publish(sara)
  const gone = await publish(sara)
  const close = await publish(sara, { audience: 'close' })
  // `gone` is left out on purpose: its file shows what happens to a story that no highlight holds.
  await sara.ask('POST /highlights', { title: 'سفر', cover: kept.file_path, story_ids: [close.id, kept.id] })
  expect((await reza.ask('POST /highlights', { title: 'دزدی', story_id: kept.id })).status).toBe(404)
  await restart()
  ;[sara, reza] = await Promise.all([sara.reconnected(), reza.reconnected()])
  await ask('POST /_control/clock', { body: { ms: DAY } })
  expect(await groups(reza)).toEqual([])
  const file = (path: string): Promise<number> =>
    ask(`GET ${path.replace('/uploads', '/../uploads')}`, { as: sara }).then(({ status }) => status)
  // Both stories are past their day, but the highlight still needs the file of the first.
  expect([await file(kept.file_path), await file(gone.file_path)]).toEqual([200, 404])

  const [highlight] = (await reza.ask<{ highlights: { id: number }[] }>(`GET /users/${sara.user.id}/highlights`))
    .highlights
  // The highlight holds two stories. Reza isn't a close friend, so he gets only the one he could
  // see before.
  expect(
    (await reza.ask<{ group: StoryGroup }>(`GET /highlights/${highlight!.id}`)).group.stories.map(({ id }) => id),
  ).toEqual([kept.id])
  // None of its stories is for the stranger, so the highlight itself isn't listed either.
  expect((await stranger.ask<{ highlights: unknown[] }>(`GET /users/${sara.user.id}/highlights`)).highlights).toEqual(
    [],
  )
  expect((await sara.ask<{ highlights: unknown[] }>('GET /highlights')).highlights).toMatchObject([
    { title: 'سفر', count: 2 },
  ])
  for (const asked of [`PATCH /highlights/${highlight!.id}`, `DELETE /highlights/${highlight!.id}`])
    expect((await reza.ask(asked, { title: 'x' })).status, asked).toBe(404)
  expect((await sara.ask(`PATCH /highlights/${highlight!.id}`, { title: ' ' })).status).toBe(400)
  await sara.ask(`DELETE /highlights/${highlight!.id}`)
  // With the highlight gone nothing holds the story any longer, and its file goes too.
  expect(await file(kept.file_path)).toBe(404)
})

test('a reply shows the story as long as it lives; whoever passes it on sends the same file', async () => {
  const { id, file_path } = await publish(sara)
  const chat = await reza.chatWith(sara)
  const reply = { ...sealed('!', sara, reza), story_id: id }
  // The reply carries only the story's id; the file and its kind are added by the server.
  expect((await reza.send(chat, reply)).message).toMatchObject({
    story_id: id,
    story_file: file_path,
    story_kind: 'image',
  })
  // A number that isn't the reader's story says nothing.
  expect(
    (await stranger.send(await stranger.chatWith(sara), { ...sealed('!', sara, stranger), story_id: id })).message,
  ).not.toHaveProperty('story_id')
  // Reza didn't upload this file, but he may send it on because he can see the story. The stranger
  // can't, and gets an error for the same message.
  expect((await reza.send(await reza.chatWith(mina), { type: 'image', file_path, text: '' })).message).toMatchObject({
    type: 'image',
    file_path,
  })
  expect(
    (await stranger.send(await stranger.chatWith(mina), { type: 'image', file_path, text: '' })).error,
  ).toBeTruthy()
  await sara.ask(`DELETE /stories/${id}`)
  // The reply itself stays in the chat and only loses the file of the deleted story.
  expect((await reza.thread(chat)).at(-1)).not.toHaveProperty('story_file')
})
