// The short free service with which newcomers try the VPN.
import { asker, signedIn, type Account } from '../accounts/accounts'
import { api, Refusal } from '../ground/api'
import { seconds } from '../ground/clock'
import { panelReady } from './panel'
import { addService, checkNew, linksOf, servicesOf, setEnd } from './services'
import { amount, declareSettings, isOn } from '../ground/settings'
import { note } from '../staff/log'

// Offers the trial through two routes, governed by settings declared here. One tells the app
// whether the caller may claim and how much is given, the other makes the service. Both ask
// `mayClaim`, so the offer and the claim follow the same rule.
declareSettings({ test_enabled: '0', test_mb: '100', test_hours: '24', test_max: '1' })

/**
 * Counts by `from_test` among the services the account has now.
 */
const mayClaim = (me: Account): boolean =>
  isOn('test_enabled') && servicesOf(me).filter(service => service.from_test).length < amount('test_max')

api.get('/test-account', c => {
  const me = asker(c)
  return c.json({
    enabled: isOn('test_enabled'),
    can_claim: !!me && mayClaim(me),
    mb: amount('test_mb'),
    hours: amount('test_hours'),
    max: amount('test_max'),
  })
})

api.post('/test-account/claim', async c => {
  const { me } = signedIn(c)
  await panelReady()
  // Asked only after the wait for the panel. Nothing below is awaited, so two claims sent at once
  // can't both pass before one of them is counted.
  if (!mayClaim(me))
    throw new Refusal(isOn('test_enabled') ? 'اکانتِ تستت را قبلاً گرفته‌ای' : 'اکانتِ تست فعلاً داده نمی‌شود', 409)
  checkNew('')
  const hours = amount('test_hours')
  // 0 would be without a limit.
  const gb = Math.max(1, Math.round((amount('test_mb') / 1024) * 100)) / 100
  // 100 MB becomes 0.1 GB, and 1 MB would round to 0 but is lifted to 0.01. Days are whole and
  // rounded up, so 30 hours gives 2.
  const service = addService(
    me,
    { service_type: 'regular', gb, days: Math.ceil(hours / 24), price: 0 },
    { is_test: true },
  )
  service.note = 'اکانت تست'
  note(c, 'vpn.test_claim', { user: me, target: service.email, text: 'اکانتِ تست گرفت' })
  // Replaces the end in whole days by the exact one, so 30 hours last 30 hours and not 2 days.
  setEnd(service, seconds() + hours * 3600)
  return c.json({ service_id: service.id, ...linksOf(c, service) })
})
