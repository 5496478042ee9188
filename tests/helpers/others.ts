import { existsSync, readdirSync, readFileSync } from 'node:fs'
import type { App } from '../../src/core/app'

/** What the subsystems offer, by their `index.ts`. */
const OFFERED = new Set(
  readdirSync('src')
    .map(room => `src/${room}/index.ts`)
    .filter(existsSync)
    .flatMap(
      index => /const \w+ = \{([^]*?)\}\ntype Offered/.exec(readFileSync(index, 'utf8'))?.[1]!.match(/[\w$]+/g) ?? [],
    ),
)
const silent: object = new Proxy(() => undefined, {
  get: (_, name) => (typeof name === 'string' && name !== 'then' ? silent : undefined),
})
let sentAt = 0
/** Every answer of the server sets the outbox going, whoever needs the messenger waits for it, each row asks for a draft, and a new page for the files on their way. */
const always: Partial<App> = {
  outboxFlush: async () => undefined,
  outboxAll: async () => [],
  filesOnTheirWay: async () => [],
  sentAt: () => (sentAt = Math.max(Date.now(), sentAt + 1)),
  messenger: async () => undefined,
  opensHere: () => true,
  _uploads: new Map(),
  draftOf: (key: string) => localStorage.getItem(key) ?? '',
  draftChats: () => new Set(Object.keys(localStorage).map(key => Number(key.split(':').at(-1)))),
}

/** In the app all subsystems are there. What a test doesn't play of them is silent: it does nothing and answers nothing. */
export function playOthers(app: object): void {
  Object.setPrototypeOf(
    app,
    new Proxy({}, { get: (_, name) => always[name as keyof App] ?? (OFFERED.has(String(name)) ? silent : undefined) }),
  )
}

type Part<Given> = Given extends (...given: infer Asked) => infer Answer
  ? (...given: Asked) => Answer | Awaited<Answer>
  : Partial<Given>

/** What a test plays of the others. It takes and answers what they do; of an object only what the test asks for has to be there. */
export function play(app: App, parts: { [Name in keyof App]?: Part<App[Name]> }): void {
  Object.assign(app, parts)
}
