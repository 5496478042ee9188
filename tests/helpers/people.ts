import { expect, type BrowserContext } from '@playwright/test'

let count = 0

/** A new person, signed in to this context as far as the server knows; the page learns of it when it loads. */
export async function signUp(context: BrowserContext): Promise<{ username: string; id: number }> {
  const username = `guest_${Date.now().toString(36)}_${count++}`
  const answer = await context.request.post('/api/register', {
    data: { username, password: 'a long password', display_name: 'مهمان', phone: `+98912${String(Date.now() + count).slice(-7)}` },
  })
  expect(answer.ok(), await answer.text()).toBe(true)
  const { user } = await answer.json() as { user: { id: number } }
  return { username, id: user.id }
}
