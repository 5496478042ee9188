import { IDBFactory } from 'fake-indexeddb'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { User } from '../state'

/** What the server has been told, by whom. */
let told: string[], reached: boolean, answers: boolean

/** The platform's locks, which the tabs share. */
const locks = {
  last: Promise.resolve(),
  request(_name: string, work: () => Promise<void>) {
    return (this.last = this.last.then(work, work))
  },
}

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory()
  localStorage.clear()
  Object.defineProperty(navigator, 'locks', { value: locks, configurable: true })
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  told = []
  reached = answers = true
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

interface Word {
  key: string
  refused?: boolean
}
interface Page {
  words: ReturnType<typeof import('./until-answered').untilAnswered<Word, string>>
  signIn: (id: number) => void
  unsent: () => Promise<number>
}

/** A freshly loaded page. What a page before it had in memory is gone. */
async function open(id = 1): Promise<Page> {
  vi.resetModules()
  const { S } = await import('../state')
  const { untilAnswered } = await import('./until-answered')
  const signIn = (user: number): void => {
    S.me = { id: user } as User
  }
  signIn(id)
  const words = untilAnswered<Word, string>(
    'words',
    ({ key }) => key,
    async ({ key, refused }, becomes) => {
      if (refused) return
      if (!reached) throw new Error('no network')
      told.push(`${S.me!.id}:${key}`)
      await new Promise(resolve => {
        setImmediate(resolve)
      })
      if (!answers) throw new Error('the answer is lost')
      await becomes(key === 'rude' ? { key, refused: true } : undefined)
    },
  )
  return { words, signIn, unsent: (await import('../announce')).announcedAs('unsent')[0] as Page['unsent'] }
}

const settled = async (): Promise<void> => {
  for (let turn = 0; turn < 60; turn++)
    await new Promise(resolve => {
      setImmediate(resolve)
    })
}
const later = async (): Promise<void> => {
  await vi.advanceTimersByTimeAsync(8000)
  await settled()
}
const full = (): unknown =>
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError')
  })

test.each<[what: string, happens: (page: Page) => Promise<Page | void>, arrived: string[], left?: number]>([
  ['nothing else', async () => {}, ['1:a', '1:b']],
  [
    'a lost answer',
    async () => {
      ;[reached, answers] = [true, false]
      await later()
      answers = true
    },
    ['1:a', '1:b', '1:a', '1:b'],
  ],
  ['the end of the app', () => open(), ['1:a', '1:b']],
  [
    'a full device',
    async ({ words }) => {
      full()
      await words.add({ key: 'c' })
      await words.drop('a')
    },
    ['1:b', '1:c'],
  ],
  [
    'a full device and the end of the app',
    async ({ words }) => {
      full()
      await words.add({ key: 'c' })
      await words.drop('a')
      return open()
    },
    ['1:b', '1:c'],
  ],
  [
    'a second tab',
    async ({ words }) => {
      const tab = await open()
      reached = true
      void Promise.all([words.send(), tab.words.send()])
    },
    ['1:a', '1:b'],
  ],
  [
    'somebody else who signs in',
    async ({ words, signIn }) => {
      signIn(2)
      await words.add({ key: 'c' })
    },
    ['2:c'],
  ],
  [
    'a refusal that its writer has to see',
    async ({ words }) => {
      await words.add({ key: 'rude' })
      await settled()
      reached = true
      await later()
    },
    ['1:a', '1:b', '1:rude'],
    1,
  ],
])('what was written in a cut arrives after it, through %s', async (_, happens, arrived, left = 0) => {
  const first = await open()
  reached = false
  await first.words.add({ key: 'a' }, { key: 'b' })
  await settled()
  const page = (await happens(first)) ?? first
  await settled()
  reached = true
  void page.words.send()
  await later()
  expect([told, await page.unsent()]).toEqual([arrived, left])
})
