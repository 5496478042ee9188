// @vitest-environment node
import { expect, test } from 'vitest'
import '../accounts/password-help'
import '../accounts/recovery'
import '../accounts/sms-reset'
import '../accounts/two-factor'
import '../calls'
import '../chats'
import '../shop'
import '../staff'
import '../stories'
import { api } from './api'
import { HEARD, PUSHED, ROUTES, TOLD } from './every-server'
import { shapeOf } from './plain'
import './trial'

/** What the local server alone answers. */
const LEARNED = ['POST /messages/compare']

// The imports at the top matter for what they do on loading: they register their routes on `api`.
// If a part of the server isn't imported, its rows in the table have no route to match and the
// test fails.
test('each route has its row in the table of what every server has, or is known to be ours alone', () => {
  // Hono lists middleware under the method `ALL`; those entries are no routes and are left out.
  const routes = api.routes.filter(({ method }) => method !== 'ALL').map(({ method, path }) => `${method} ${path}`)
  // Compares both ways: a route without a row fails just like a row without a route. The set folds
  // a route that Hono lists once per handler into one, and sorting makes the order of registration
  // irrelevant. A route in `LEARNED` mustn't also have a row, for it would then stand twice on the
  // right and once on the left.
  expect([...new Set(routes)].toSorted()).toEqual([...Object.keys(ROUTES), ...LEARNED].toSorted())
  // `flat(2)` brings the rows of `ROUTES` and `HEARD`, the plain strings of `TOLD` and the single
  // `PUSHED` to one list of strings. The result of `shapeOf` isn't used: a row fails this test
  // only if `shapeOf` throws on it.
  for (const words of [Object.values(ROUTES), Object.values(HEARD), Object.values(TOLD), PUSHED].flat(2)) shapeOf(words)
})
