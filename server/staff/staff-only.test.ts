// @vitest-environment node
import { expect, test } from 'vitest'
import '../accounts/password-help'
import '../accounts/two-factor'
import '../calls'
import '../chats'
import { api } from '../ground/api'
import { ask, newcomer, trialServer } from '../ground/trial'
import '../shop'
import { monthly } from '../shop/shop.fixture'
import '../stories'
import '.'
import { staff } from './staff.fixture'

// Asks the staff routes that the imported modules register on the shared api, and checks their
// answers to the wrong caller and to the wrong body. The imports alone do the registering, so a
// module left out of them goes untested. Both tests walk one list and gather what misbehaves, so a
// failure names the routes at fault.
trialServer()

/**
 * Parameters become 1, so that "/admin/x/:id" is asked as "/admin/x/1".
 */
const routes = [
  ...new Set(
    api.routes
      .filter(({ path, method }) => path.startsWith('/admin/') && method !== 'ALL')
      .map(({ method, path }) => `${method} ${path.replace(/:\w+/g, '1')}`),
  ),
]

test('whatever is for staff refuses customers and guests, whatever they send along', async () => {
  // With an empty list the loop below would ask nothing and pass.
  expect(routes.length).toBeGreaterThan(50)
  const customer = await newcomer('customer')
  const open: string[] = []
  for (const what of routes) {
    const body = what.startsWith('GET') ? undefined : {}
    const statuses = [(await ask(what, { as: customer, body })).status, (await ask(what, { body })).status]
    if (String(statuses) !== '403,401') open.push(`${what}: ${String(statuses)}`)
  }
  expect(open).toEqual([])
})

test('nonsense from staff is refused in words, and nothing breaks over it', async () => {
  monthly()
  const boss = await staff('boss')
  const broken: string[] = []
  for (const what of routes.filter(route => !route.startsWith('GET'))) {
    for (const body of [null, []]) {
      const { status } = await ask(what, { as: boss, body })
      if (status === 500) broken.push(`${what} ${JSON.stringify(body)}`)
    }
  }
  expect(broken).toEqual([])
})
