// @vitest-environment node
import { expect, test } from 'vitest'
import { sealed, Someone } from '../chats/chat.fixture'
import '../chats'
import { trialServer } from '../ground/trial'

trialServer()

test('a stranger brings nobody back into a group that they have left; somebody whom they know does', async () => {
  const [ali, omid] = [await Someone.called('ali_s'), await Someone.called('omid_s')]
  const { id } = await ali.makes('group', 'دوستان', omid)
  const bringBack = async (): Promise<number> =>
    (await ali.ask(`POST /chats/${id}/members`, { user_id: omid.user.id })).status
  await omid.ask(`POST /chats/${id}/leave`, {})
  expect(await bringBack()).toBe(403)
  await omid.send(await omid.chatWith(ali), sealed('سلام', omid, ali))
  expect(await bringBack()).toBe(204)
})

test('somebody who is blocked doesn’t learn that they are read, and deletes the chat for themselves alone', async () => {
  const [ali, omid] = [await Someone.called('ali_b'), await Someone.called('omid_b')]
  const chat = await ali.chatWith(omid)
  const { message } = await ali.send(chat, sealed('سلام', ali, omid))
  await omid.ask('POST /blocks', { user_id: ali.user.id })
  const heard: string[] = []
  ali.link.onAny((event: string) => heard.push(event))
  await omid.emit('chat:read', { chat_id: chat, message_id: message!.id })
  await omid.emit('typing', { chat_id: chat })
  await ali.ask(`DELETE /chats/${chat}/history`, { for_everyone: true })
  await ali.ask(`DELETE /chats/${chat}`)
  expect(heard.filter(event => /read$|delivered|typing/.test(event))).toEqual([])
  expect([(await omid.thread(chat)).length, await ali.row(chat)]).toEqual([1, undefined])
})
