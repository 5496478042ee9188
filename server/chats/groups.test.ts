// @vitest-environment node
import { beforeAll, expect, test, vi } from 'vitest'
import type { Chat } from '../../src/chats/types'
import type { Message } from '../../src/conversation/types'
import { means } from '../../src/core/pure/server-words'
import { sealed, Someone } from './chat.fixture'
import '.'
import { ask, trialServer } from '../ground/trial'

trialServer()

/**
 * The same four people serve all the tests below, so a test makes the group or channel it needs
 * instead of relying on one from before.
 */
let owner: Someone, admin: Someone, member: Someone, stranger: Someone
beforeAll(async () => {
  ;[owner, admin, member, stranger] = (await Promise.all(
    ['owner', 'admin_', 'member', 'stranger'].map(name => Someone.called(name)),
  )) as [Someone, Someone, Someone, Someone]
})

/**
 * Gives a chat of three. The admin is added before the member and so has been there longer, which
 * the test about a leaving owner builds on.
 */
async function makes(type: 'group' | 'channel'): Promise<Chat> {
  const chat = await owner.makes(type, 'کوه', admin, member)
  const raised = admin.hears('chat:updated')
  await owner.ask(`PATCH /chats/${chat.id}/members/${admin.user.id}`, { role: 'admin' })
  // Over the link it comes a little after the answer, and isn't what a test waits for.
  await raised
  return chat
}
/**
 * The text of a service message is JSON, and its k names what happened. Only these kinds are kept,
 * in the order of the thread.
 */
const lines = async (who: Someone, chat: number): Promise<string[]> =>
  (await who.thread(chat))
    .filter(message => message.type === 'service')
    .map(message => (JSON.parse(message.text) as { k: string }).k)

test("each role does what it may and no more; to a stranger the chat isn't there", async () => {
  const { id } = await makes('group')
  const form = new FormData()
  form.append('title', 'قله')
  // A row holds the request, its body and who may do it. Everybody else must be refused, so a row
  // checks the forbidden side as well.
  const may: [string, unknown, Someone[]][] = [
    [`GET /chats/${id}`, undefined, [member, admin, owner]],
    [`GET /chats/${id}/shared/counts`, undefined, [member, admin, owner]],
    [`GET /chats/${id}/shared/media`, undefined, [member, admin, owner]],
    [`GET /chats/${id}/stats`, undefined, [admin, owner]],
    [`PATCH /chats/${id}`, form, [admin, owner]],
    [`PATCH /chats/${id}/settings`, { slowmode: 0 }, [admin, owner]],
    [`PATCH /chats/${id}/members/${member.user.id}`, { role: 'member' }, [owner]],
    [`PATCH /chats/${id}/username`, { username: '' }, [admin, owner]],
    [`POST /chats/${id}/invite/revoke`, {}, [admin, owner]],
    [`GET /chats/${id}/requests`, undefined, [admin, owner]],
    [`POST /chats/${id}/members`, { user_id: member.user.id }, [admin, owner]],
    [`DELETE /chats/${id}/members/${admin.user.id}`, undefined, [owner]],
  ]
  for (const [what, body, allowed] of may) {
    // The owner comes last on purpose: in the final row his request takes the admin out, and
    // before that the admin must still be there to be refused. A request that several may make is
    // repeated on the same chat, so it has to bear that.
    for (const who of [stranger, member, admin, owner]) {
      // An outsider gets 404, as if there were no such chat, while a member without the right gets
      // 403 and so learns only that it isn't allowed.
      expect((await who.ask(what, body)).status, `${what} by ${who.user.username}`).toSatisfy(status =>
        allowed.includes(who) ? status < 300 : status === (who === stranger ? 404 : 403),
      )
    }
  }
  // The two 'add' lines come from makes(). Adding a member who is already there, setting the role
  // they already have and giving the same title a second time leave no further line.
  expect(await lines(owner, id)).toEqual(['create', 'add', 'add', 'title', 'remove'])
  // Not even the owner can take the owner out this way; leaving has a route of its own.
  expect((await owner.ask(`DELETE /chats/${id}/members/${owner.user.id}`)).status).toBe(403)
  expect((await member.ask(`DELETE /chats/${id}`)).status).toBe(403)
})

test('a private chat that has just begun is told to its owner’s other devices, once', async () => {
  const opens = (): Promise<{ chat: Chat }> =>
    stranger.ask<{ chat: Chat }>('POST /chats/private', { user_id: member.user.id })
  // A counting listener instead of hears(), which stops after one event and couldn't show that a
  // second one came.
  const told = vi.fn()
  stranger.link.on('chat:read:self', told)
  const { chat } = await opens()
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[{ chat_id: chat.id }]]))
  await opens()
  // One more round trip gives a wrongly sent second event time to arrive before the calls are
  // counted.
  await stranger.row(chat.id)
  expect(told).toHaveBeenCalledOnce()
})

test('a link lets people in until it is revoked; whoever was taken out comes back through a manager only', async () => {
  const { id, invite_code } = await makes('group')
  // The group isn't public, so its number alone doesn't let a stranger in, nor does it show that
  // the group exists.
  expect((await stranger.ask(`POST /chats/${id}/join`)).status).toBe(404)
  // A plain member doesn't get the code; the test has it from the answer to the owner who made the
  // group.
  expect((await member.ask<{ chat: Chat }>(`GET /chats/${id}`)).chat.invite_code).toBeUndefined()
  // The three counted are owner, admin and member: looking at an invite doesn't join.
  expect(await stranger.ask(`GET /invite/${invite_code}`)).toMatchObject({
    chat: { title: 'کوه', member_count: 3, joined: false, banned: false },
  })
  const ownDevices = stranger.hears('chat:read:self')
  expect(await stranger.ask(`POST /invite/${invite_code}/join`)).toEqual({ status: 200, chat_id: id })
  expect(await ownDevices).toEqual({ chat_id: id })

  const told = stranger.hears('chat:removed')
  await admin.ask(`DELETE /chats/${id}/members/${stranger.user.id}`)
  expect(await told).toEqual({ chat_id: id, reason: 'removed' })
  expect(await stranger.row(id)).toBeUndefined()
  // What waited on a phone that was offline then is refused, and its writer is told why.
  const { error } = await stranger.emit('message:send', { chat_id: id, type: 'text', text: 'سلام' })
  expect(means('gone', error)).toBe(true)
  // The code still works here, yet whoever is on the chat's removed list gets 403. Once the code
  // is revoked, further down, the answer is 404.
  expect((await stranger.ask(`POST /invite/${invite_code}/join`)).status).toBe(403)
  // Being added by a manager goes through addMember, which also takes the person off the removed
  // list.
  await admin.ask(`POST /chats/${id}/members`, { user_id: stranger.user.id })
  expect(await stranger.row(id)).toBeDefined()

  await owner.ask(`POST /chats/${id}/invite/revoke`, {})
  expect((await stranger.ask(`GET /invite/${invite_code}`)).status).toBe(404)
})

test('a request waits for a manager, and a full group keeps it for later', async () => {
  const { id, invite_code } = await makes('group')
  await owner.ask(`PATCH /chats/${id}/settings`, { join_mode: 'request' })
  expect(await stranger.ask(`POST /invite/${invite_code}/join`)).toMatchObject({ requested: true })
  // Three are in the group already, so with a limit of 3 the approval fails with 409. The request
  // must outlive that failure, which the list of requests shows afterwards.
  await ask('POST /_control/settings', { body: { group_max_members: '3' } })
  const answer = (approve: boolean): Promise<{ status: number }> =>
    owner.ask(`POST /chats/${id}/requests/${stranger.user.id}`, { approve })
  expect((await answer(true)).status).toBe(409)
  // Put up again before the approval is repeated, as a limit of 3 would keep refusing it.
  await ask('POST /_control/settings', { body: { group_max_members: '500' } })
  expect(await owner.ask(`GET /chats/${id}/requests`)).toMatchObject({ requests: [{ id: stranger.user.id }] })
  // The second time because the first answer got lost.
  expect([await answer(true), await answer(true)].map(({ status }) => status)).toEqual([204, 204])
  expect(await stranger.row(id)).toBeDefined()
  // After a yes there is no request left to refuse, and a late no must not put the new member out.
  expect((await answer(false)).status).toBe(404)
  // Leaving doesn't put anybody on the removed list, so the same link can be used to ask again.
  await stranger.ask(`POST /chats/${id}/leave`)
  await stranger.ask(`POST /invite/${invite_code}/join`)
  // The second no finds no request any more and is still answered like the first, so a client can
  // repeat it after a lost answer.
  expect([await answer(false), await answer(false)].map(({ status }) => status)).toEqual([204, 204])
})

test('members hear what they may; a group, photo or removal that is asked for again happens once', async () => {
  const made = [await owner.makes('group', 'دره'), await owner.makes('group', 'دره'), await owner.makes('group', 'دشت')]
  // Three calls but two chats: the second call with the same title gave back the first group
  // instead of making another.
  expect(new Set(made.map(chat => chat.id)).size).toBe(2)
  // cid names the request. Asked again under the same one, the owner gets the same chat with the
  // title of the second attempt; the stranger's cid of the same name makes a chat of its own.
  const asks = async (title: string): Promise<Chat> =>
    (await owner.ask<{ chat: Chat }>('POST /chats', { type: 'group', title, cid: 'form' })).chat
  const [first, again] = [await asks('قلّه'), await asks('قله')]
  expect([
    again.id,
    again.title,
    (await stranger.ask<{ chat: Chat }>('POST /chats', { type: 'group', title: 'قله', cid: 'form' })).chat.id ===
      first.id,
  ]).toEqual([first.id, 'قله', false])

  const { id } = await makes('group')
  const told = member.hears('chat:updated')
  await admin.ask(`PATCH /chats/${id}/settings`, { members_can_post: false, slowmode: 30 })
  // members_can_media wasn't sent and stays true: the settings that a request leaves out keep
  // their value.
  expect(await told).toMatchObject({ chat_id: id, members_can_post: false, members_can_media: true })
  expect(await owner.ask(`GET /chats/${id}`)).toMatchObject({ chat: { slowmode: 30, members_can_media: true } })
  expect(await member.send(id, sealed('x', owner))).toEqual({ error: 'forbidden' })
  const raised = member.hears('chat:updated')
  await owner.ask(`PATCH /chats/${id}/members/${member.user.id}`, { role: 'admin' })
  // toEqual and not toMatchObject: the person raised is told the new role and nothing else.
  expect(await raised).toEqual({ chat_id: id, my_role: 'admin' })

  const photo = new FormData()
  photo.append('avatar', new File(['a mountain'], 'avatar.jpg', { type: 'image/jpeg' }))
  // The same file is sent twice and must end at the same path, with a single 'photo' line in the
  // thread.
  const avatars = [
    await owner.ask<{ chat: Chat }>(`PATCH /chats/${id}`, photo),
    await owner.ask<{ chat: Chat }>(`PATCH /chats/${id}`, photo),
  ].map(({ chat }) => chat.avatar)
  expect(avatars[0]).toMatch(/^\/uploads\//)
  expect(avatars[1]).toBe(avatars[0])
  // The second removal finds nobody to take out, answers 204 all the same and adds no second
  // 'remove' line.
  for (let times = 0; times < 2; times++)
    expect((await owner.ask(`DELETE /chats/${id}/members/${member.user.id}`)).status).toBe(204)
  expect(await lines(owner, id)).toEqual(['create', 'add', 'add', 'photo', 'remove'])
})

test('a leaving owner hands over to the oldest admin, in a group else to the oldest member; the last one closes it', async () => {
  const group = (await makes('group')).id
  const raised = admin.hears('chat:updated')
  expect(await owner.ask(`POST /chats/${group}/leave`)).toMatchObject({ new_owner: admin.user.id })
  expect(await raised).toEqual({ chat_id: group, my_role: 'owner' })
  // Now nobody in the group is an admin, so heirOf() falls back to whoever has been there longest,
  // which is the member.
  expect(await admin.ask(`POST /chats/${group}/leave`)).toMatchObject({ new_owner: member.user.id })
  expect(await member.ask(`POST /chats/${group}/leave`)).toMatchObject({ deleted: true })

  const channel = (await makes('channel')).id
  expect(await owner.ask(`POST /chats/${channel}/leave`)).toMatchObject({ new_owner: admin.user.id })
  // The only one left besides the new owner is a subscriber, who can't inherit a channel. The
  // owner has to raise somebody first or delete the channel, as happens next.
  expect((await admin.ask(`POST /chats/${channel}/leave`)).status).toBe(409)
  const gone = member.hears('chat:removed')
  expect((await admin.ask(`DELETE /chats/${channel}`)).status).toBe(204)
  expect(await gone).toMatchObject({ chat_id: channel })
})

test('in a channel managers write, in the open, and subscribers read and are counted', async () => {
  const { id } = await makes('channel')
  expect(await member.send(id, { text: 'من هم' })).toEqual({ error: 'forbidden' })
  await owner.ask(`PATCH /chats/${id}/username`, { username: 'kooh_news' })
  expect(await member.row(id), 'its posts have links').toMatchObject({ username: 'kooh_news' })
  // A channel's posts are kept readable for the server, so an encrypted one is turned down even
  // from an admin.
  expect((await admin.send(id, sealed('x', admin))).error).toContain('رمز نمی‌شود')
  const named = member.hears('mention')
  // The name is written with a capital here while the account is called 'member', so a mention is
  // found whatever the case of its letters.
  const { message } = await admin.send(id, { text: 'سلام @Member، فردا باد می‌آید، یک‌ریز' })
  // from is the title of the channel and not the admin's name, so the mention doesn't give away
  // who wrote it.
  expect(await named).toEqual({ chat_id: id, from: 'کوه', message_id: message!.id })
  expect(message).not.toHaveProperty('read')
  // In a channel reading shows up as a count of views: after this one reader the post stands at 1.
  await member.emit('chat:read', { chat_id: id, message_id: message!.id })
  expect(await admin.ask(`GET /chats/${id}/views?ids=${message!.id}`)).toMatchObject({ views: { [message!.id]: 1 } })
  expect(await member.ask('GET /search?q=باد')).toMatchObject({ messages: [{ id: message!.id, chat_title: 'کوه' }] })
  // With another keyboard's letters, and without the half-space.
  for (const q of ['يكريز', 'یک‌ریز']) {
    expect(await member.ask(`GET /search?q=${q}`)).toMatchObject({ messages: [{ id: message!.id }] })
    expect(await member.thread(id, `?q=${q}`)).toMatchObject([{ id: message!.id }])
  }
  // 'constructor' is a property that plain JavaScript objects inherit. A kind looked up by name in
  // such an object would seem to exist, so it has to be refused like an unknown one.
  expect((await member.ask(`GET /chats/${id}/shared/constructor`)).status).toBe(404)
  expect(await stranger.ask('GET /search?q=باد')).toMatchObject({ messages: [], chats: [] })
  // A subscriber gets an empty list instead of the other subscribers; the same goes for their keys
  // below.
  expect(await member.ask(`GET /chats/${id}`)).toMatchObject({ members: [] })
  expect(await member.ask(`GET /e2ee/chat/${id}/keys`)).toMatchObject({ keys: [] })

  // What everybody could read is copied by the server, with its source, even into a sealed chat.
  const friend = await member.chatWith(stranger)
  expect((await member.send(friend, { forward_of: message!.id })).message).toMatchObject({
    text: message!.text,
    forward_from: 'کوه',
    forward_from_type: 'channel',
  })
  // The stranger isn't in the channel and can't forward its post by number, although a copy of it
  // already lies in this private chat.
  expect((await stranger.send(friend, { forward_of: message!.id })).error).toContain('پیدا نشد')

  // A subscriber's wish to delete for everyone changes nothing: the service line and the post both
  // remain.
  await member.emit('message:delete', { id: message!.id, for_everyone: true })
  expect(await member.thread(id)).toHaveLength(2)
  // The owner's deletion takes the post from the subscriber too, even without for_everyone.
  await owner.emit('message:delete', { id: message!.id })
  expect(await member.thread(id)).toHaveLength(1)
})

test('what was shared is listed by kind, for each person what they still see', async () => {
  const { id } = await makes('group')
  const file = new FormData()
  file.append('file', new File(['x'], 'file'))
  const { file_path } = await owner.ask('POST /upload', file)
  const counts = async (who: Someone): Promise<unknown> =>
    (await who.ask<{ counts: object }>(`GET /chats/${id}/shared/counts`)).counts
  // An image from /gifs/ counts under gifs and not under media, as the counts below show.
  const { message } = await owner.send(id, { type: 'image', file_path: '/gifs/heart-pulse.svg' })
  // This image has a view_ttl: it is accepted, but no kind lists it, so media stays 0.
  expect(
    await owner.send(id, { ...sealed('{}', owner, admin, member), type: 'image', file_path, view_ttl: -1 }),
  ).toHaveProperty('message')
  expect(await counts(member)).toEqual({ media: 0, files: 0, music: 0, voice: 0, links: 0, gifs: 1 })
  expect(await member.ask(`GET /chats/${id}/shared/gifs`)).toMatchObject({ items: [{ id: message!.id }] })
  await owner.ask(`POST /chats/${id}/members`, { user_id: stranger.user.id })
  expect(await counts(stranger), 'it was sent before they came').toMatchObject({ gifs: 0 })
  // Clearing moves only the member's own mark. The message stays stored, and the owner still
  // counts it.
  await member.ask(`DELETE /chats/${id}/history`, {})
  expect([await counts(member), await counts(owner)]).toMatchObject([{ gifs: 0 }, { gifs: 1 }])
})

test("a channel's people may come into the group where it is talked about, others may not", async () => {
  const [channel, talk] = [await makes('channel'), await owner.makes('group', 'گپ')]
  // The link from the channel is what opens the group: it isn't public, and still the member may
  // join by its number, while the stranger, who isn't in the channel, gets 404.
  await owner.ask(`PATCH /chats/${channel.id}/settings`, { discussion_chat_id: talk.id })
  expect((await stranger.ask(`POST /chats/${talk.id}/join`)).status).toBe(404)
  expect(await member.ask(`POST /chats/${talk.id}/join`)).toMatchObject({ status: 200, chat_id: talk.id })
})

test('from nothing that a subscriber gets follows who writes in a channel; those who may write there know each other', async () => {
  const { id } = await makes('channel')
  const renamed = new FormData()
  renamed.append('title', 'دماوند')
  await admin.ask(`PATCH /chats/${id}`, renamed)
  const heard = member.hears<{ message: Message }>('message:new')
  const line = (await owner.thread(id)).at(-1)!
  // The post is built to touch many answers at once: it replies to a service line, has a link for
  // the shared list, and is pinned and starred below.
  const post = (await admin.send(id, { text: 'خبر https://a.ir', reply_to: line.id })).message!.id
  const notes = await admin.chatWith(stranger)
  const own = (await admin.send(notes, sealed('یادداشت', admin, stranger))).message!.id
  // Forwards the admin's own private note into the channel. A forward normally names its source,
  // which here would be the admin.
  await admin.send(id, { text: 'یادداشت', reply_to: post, forward_src_id: own })
  await admin.emit('message:pin', { id: post, pinned: true, scope: 'all' })
  await member.ask(`POST /messages/${post}/star`, {})

  const paths = [`chats/${id}`, `chats/${id}/messages`, 'search?q=خبر', 'starred']
  const answers = await Promise.all(
    [...paths, `chats/${id}/pins`, `chats/${id}/shared/links`].map(path => member.ask(`GET /${path}`)),
  )
  const all = JSON.stringify([(await heard).message, await member.row(id), answers])
  // Makes sure that the posts really are in the answers; with empty ones the next check would pass
  // without proving anything.
  expect(all).toContain('یادداشت')
  // Looks for the admin's username, an "an" key, also inside JSON that is itself a string, and a
  // sender_id other than 0. A sender_id of 0 is what subscribers are meant to get.
  expect(all.match(/admin_|"an\\?"|"sender_id":[1-9]\d*/g)).toBeNull()
  // Whoever may write in the channel does get the real sender.
  expect((await owner.thread(id)).at(-1)).toMatchObject({ sender_id: admin.user.id })
})

test("who reacts to a channel's post is known to its managers only", async () => {
  const { id } = await makes('channel')
  await owner.ask(`POST /chats/${id}/members`, { user_id: stranger.user.id })
  const post = (await owner.send(id, { text: 'خبر' })).message!.id
  // Both listen before the reaction is set. The same event reaches them with different contents:
  // the subscriber gets user_id 0, the admin the real one.
  const heard = [stranger, admin].map(who => who.hears('reaction:updated'))
  await member.emit('reaction:set', { id: post, emoji: '❤️' })
  expect(await Promise.all(heard)).toMatchObject([
    { reactions: [{ emoji: '❤️', user_id: 0 }] },
    { reactions: [{ user_id: member.user.id }] },
  ])
  // Compared as a whole string, so that an additional field which tells more about the person
  // would fail the test.
  expect(JSON.stringify((await stranger.thread(id)).at(-1)!.reactions)).toBe('[{"emoji":"❤️","user_id":0}]')
  // Whoever reacted finds their own id on the reaction, though they are a subscriber like the
  // stranger.
  expect((await member.thread(id)).at(-1)!.reactions).toMatchObject([{ user_id: member.user.id }])
})

test('a group begins for newcomers where they came in, and hears that they are there', async () => {
  const { id } = await makes('group')
  // hears() would settle on the first presence event of anybody, so this one waits until the event
  // is about the stranger.
  const there = new Promise(resolve => {
    member.link.on('presence', ({ user_id, online }) => {
      if (user_id === stranger.user.id) resolve(online)
    })
  })
  await owner.send(id, sealed('پیش از تو', owner, admin, member))
  await owner.ask(`POST /chats/${id}/members`, { user_id: stranger.user.id })
  expect(await there).toBe(true)
  await owner.send(id, sealed('با تو', owner, stranger))
  const seen: Message[] = await stranger.thread(id)
  // The chat starts with the line about their coming. The message sent just before is not newer
  // than their from mark and is left out.
  expect(seen.map(message => message.type)).toEqual(['service', 'text'])
  // Two messages are there but one is unread: the service line doesn't count.
  expect(await stranger.row(id)).toMatchObject({ unread: 1 })

  const read = owner.hears('chat:read')
  for (const { id: message_id } of seen) await stranger.emit('chat:read', { chat_id: id, message_id })
  // Both are read in order, and hears() takes the first event. Were the service line's reading
  // told as well, its id would come first and this would fail.
  expect(await read, 'nobody hears that the line was read').toMatchObject({ message_id: seen[1]!.id })
  const texts = (await owner.thread(id)).filter(({ type }) => type === 'text')
  // The newcomer's read mark lies beyond the first text from the start, but that isn't a receipt:
  // they came after it, and nobody else has opened the group. Only the second text was truly read.
  expect(texts).toMatchObject([
    { read: false, delivered: false },
    { read: true, delivered: true },
  ])
})

test('whoever comes back reads what they could read before, and not what was written without them', async () => {
  const { id } = await makes('group')
  const write = (words: string, ...readers: Someone[]): Promise<unknown> =>
    owner.send(id, sealed(words, owner, ...readers))
  await write('با تو', member)
  const [kept] = (await member.thread(id)).filter(({ type }) => type === 'text')
  await owner.ask(`DELETE /chats/${id}/members/${member.user.id}`)
  // Sealed for the owner alone. dropMember has noted the newest id at the removal, and what comes
  // after it falls into the member's absence.
  await write('بی تو')
  // Managers find in removed whom they can bring back; a plain member's answer lacks the field, as
  // the last line checks.
  const { removed } = await owner.ask<{ removed: { id: number }[] }>(`GET /chats/${id}`)
  expect([removed.map(one => one.id), await admin.ask(`GET /chats/${id}`)]).toEqual([
    [member.user.id],
    expect.objectContaining({ removed: expect.anything() as unknown }),
  ])
  await owner.ask(`POST /chats/${id}/members`, { user_id: member.user.id })
  await write('دوباره با تو', member)
  const texts = (await member.thread(id)).filter(({ type }) => type === 'text')
  // Of three texts two are seen. If the newest id was 10 at the removal and 13 at the return, the
  // away stretch hides 11 to 13, while the older text stays readable and the later one follows it.
  expect([texts.length, texts[0]!.id]).toEqual([2, kept!.id])
  expect(await member.ask(`GET /chats/${id}`)).not.toHaveProperty('removed')
})
