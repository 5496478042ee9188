import { vi } from 'vitest'

interface Asked {
  path: string
  body: Record<string, unknown>
}
/** A record is the answer, a number refuses with that status, nothing never arrives. A gateway answers as it likes. */
type Answer = object | number | undefined

/** Answers requests by their path; gives what was asked. */
export function fakeServer(answers: Record<string, Answer | (() => Answer)>): Asked[] {
  const asked: Asked[] = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const path = address.replace('/api', '')
    asked.push({ path, body: typeof body === 'string' ? (JSON.parse(body) as Asked['body']) : {} })
    const given = answers[path.split('?')[0]!]
    const answer = typeof given === 'function' ? (given as () => Answer)() : given
    if (answer === undefined) throw new TypeError('unreached')
    if (answer instanceof Response) return answer.clone()
    return typeof answer === 'number'
      ? Response.json({ error: `refused ${answer}` }, { status: answer })
      : Response.json(answer)
  })
  return asked
}
