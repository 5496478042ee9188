/*
 * The local server: plays the service's server for development, trials and tests.
 *
 * A subsystem is one file, imported below. In it:
 *
 *   const chats = table('chats', () => ({ last: 0, list: {} as Record<number, Chat> }))   records, saved by themselves
 *   declareSettings({ group_max_members: '500' })                                         settings with their defaults
 *   staffSettings({ group_max_members: isNumber(2, 1000) })                               those that the console may write
 *
 *   api.post('/chats', async c => {                            POST /api/chats
 *     const { me } = signedIn(c)                               or admin(c), or asker(c) where guests are welcome
 *     const { title } = await bodyOf(c, { title: text(100, 1) })
 *     if (…) throw new Refusal('گفتگو پیدا نشد', 404)          {error} in Persian; never 401 but for an ended login
 *     return c.json({ chat })                                  or done(c)
 *   })
 *   on('typing', { chat_id: id }, (link, { chat_id }) => …)    an event of a page; what it returns is acknowledged
 *   tell(members, 'message:new', { message })                  an event to all pages of these people
 *   push(userId, { title, body, chat_id })                     wakes a person who isn't looking
 *   control.post('/orders/approve', …)                         POST /_control/orders/approve, for trials only
 *
 * Answers, events and pushes go out once everything that has changed is safely on the disk: nobody has to wait for it.
 * All times come from clock.ts. A test file begins with `trialServer()` of trial.ts.
 *
 * TRIAL=1 opens the control routes, for trials and tests only:
 *
 *   POST   /_control/mishaps   { path: '/api/login' or 'message:send', kind: 'delay' | 'refuse' | 'lose' | 'mute',
 *                                method?, ms?, status?, error?, times? }   "mute" does the work and loses the answer
                              { path: 'message:new', kind: 'lose', to: 12, times? }   person 12 isn't told of it
 *   POST   /_control/dark      { how: 'silent' | 'closed' }                the server can't be reached; {} ends it
 *   DELETE /_control/mishaps                                              ends all of that
 *   POST   /_control/cut       { user_id? }                                cuts the realtime links
 *   POST   /_control/clock     { ms }                                      moves the server's time forward
 *   POST   /_control/settings  { hidden_sections: ['store'], … }
 *                              { client_build: '2.1.0', apk_build: '2.1.0', changelog: 'one\ntwo' }   announces newer builds
 *                              { min_app_build: '2.1.0' }                  refuses older ones with 426 until they update
 *   POST   /_control/fill      { chat_id, user_id, count }                 writes many messages into a member's chat
 *   POST   /_control/panel     { how: 'up' | 'down' | 'slow', ms?, room? }  the VPN panel; {} mends it
 *   POST   /_control/panels    { id, how: 'up' | 'down' }                  one of the panels that staff keep
 *   POST   /_control/tunnel    { how: 'fail' | 'well' }                    the server's way out drops once more, or not
 *   POST   /_control/machine   { cpu?, mem?, disk? }                       the machine's figures in percent; {} measures them
 *   POST   /_control/services  { id, used_percent?, ends_in?, status? }     a service nearly used up, ending in that many seconds
 *   POST   /_control/topups/review   { id?, approve?, reason? }             decides on the newest open top-up, or on that one
 *   POST   /_control/topups/deposit  { id?, amount? }                       sends the coins that it asks for
 *   POST   /_control/market    { rate? }                                what a dollar costs on the market, 0 for unknown; {} is the usual rate
 *   POST   /_control/service-orders  { id, step: 'quoted' | 'progress' | 'done' | 'rejected' | 'declined' | 'note', price?, words? }   what staff do with an order of a service card
 *   POST   /_control/tickets/answer  { ticket_id, body }                    what support answers
 *   POST   /_control/reseller  { user_id, approve }                         decides on a request to become a reseller
 *   POST   /_control/pro       { user_id, days }                            gives somebody the paid tier
 *   POST   /_control/password-help   { username, approve }                  decides on the newest request of who forgot the password
 *   GET    /_control/sms                                                  the codes that went out by SMS
 *   POST   /_control/calls     { user_id, vkbps?, left? }                   that person's call crosses the border (0: no longer), or has so many bytes left (0: ends it)
 *   POST   /_control/where     { net: 'ir' | 'abroad' }                     where people seem to connect from
 *   GET    /_control/tg                                                   what the bot would have sent to staff
 *   GET    /_control/records                                              everything the server remembers
 *   GET    /_control/pushes                                               what went out; no push leaves the machine
 */
import './accounts/sign-in'
import './accounts/keys'
import './accounts/two-factor'
import './accounts/recovery'
import './accounts/password-help'
import './accounts/sms-reset'
import './ground/push'
import './ground/files'
import './shop'
import './chats'
import './calls'
import './staff'
import './stories'
import { start } from './ground/server'
import { populate } from './world/world'

const { port, stop } = await start(
  {
    port: Number(process.env.PORT || 3000),
    data: process.env.DATA || '.data',
    out: process.env.OUT || 'dist',
    trial: process.env.TRIAL === '1',
  },
  populate,
)

console.log(`
  Vesk in the browser          http://localhost:${port}
  Vesk in the Android shell    http://shell.localhost:${port}
  the same, framed as a phone  http://shell.localhost:${port}/phone
`)
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.once(signal, () => void stop().finally(() => process.exit()))
