// Names for requests that must land once: the server knows a repeat by them.

export const newKey = (kind: string): string => kind + Date.now().toString(36) + Array.from(crypto.getRandomValues(new Uint8Array(6)), byte => (byte % 36).toString(36)).join('')

/** What was asked for and never answered keeps its name for an hour, also for a sheet that is opened again. Later the same is meant anew. */
const waiting = new Map<string, { key: string; at: number }>()
const HOUR_MS = 3_600_000

/** Runs a request under the name of its purpose until an answer comes. */
export async function landOnce<Answer>(purpose: string, ask: (key: string) => Promise<Answer>): Promise<Answer> {
  const before = waiting.get(purpose), asked = before && Date.now() - before.at < HOUR_MS ? before : { key: newKey('ad'), at: Date.now() }
  waiting.set(purpose, asked)
  const answer = await ask(asked.key)
  waiting.delete(purpose)
  return answer
}
