// Not every server answers these events with a yes, or at all. What has become of a message it tells everybody, also whoever
// asked for it: that is as good as an answer.
import type { RealtimeLink } from './types'
import type { Poll, Reaction } from '../conversation/types'
import { S } from '../core/state'

type Asked = Partial<{ id: number; pinned: boolean; emoji: string | null; message_id: number; option_ids: number[] }>
type Told = Partial<{
  id: number
  message: { id: number }
  pinned: boolean
  reactions: Reaction[]
  message_id: number
  poll: Poll
}>
type Words = Record<string, (told: Told, asked: Asked) => boolean>

const WORDS: Record<string, Words> = {
  'message:edit': {
    'message:edited': (told, { id }) => told.id === id,
    'message:edited-full': ({ message }, { id }) => message?.id === id,
  },
  'message:pin': { 'message:pinned': (told, { id, pinned }) => told.id === id && !!told.pinned === pinned },
  'reaction:set': {
    'reaction:updated': ({ id, reactions }, asked) =>
      id === asked.id && asked.emoji === (reactions?.find(({ user_id }) => user_id === S.me?.id)?.emoji ?? null),
  },
  'poll:vote': {
    'poll:updated': (
      { message_id, poll: { my_votes: mine = [] } = {} },
      { message_id: asked, option_ids: wanted = [] },
    ) => message_id === asked && mine.length === wanted.length && wanted.every(option => mine.includes(option)),
  },
}

/** Calls back once the server tells that what was asked for has happened. Gives what ends the listening. */
export function hearOf(link: RealtimeLink, event: string, asked: unknown, happened: () => void): () => void {
  const ears = Object.entries(WORDS[event] ?? {}).map(([word, isIt]) => {
    const hear = (told: Told): void => {
      if (isIt(told, asked as Asked)) happened()
    }
    link.on(word, hear)
    return () => link.off(word, hear)
  })
  return () => {
    for (const end of ears) end()
  }
}
