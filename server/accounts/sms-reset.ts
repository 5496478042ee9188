// A new password through a code sent to the phone. It restores the login and nothing else.
import { randomInt } from 'node:crypto'
import { foldDigits } from '../../src/core/text'
import { byUsername } from './accounts'
import { addressOf, api, control, done, Refusal } from '../ground/api'
import { attempt } from '../ground/attempts'
import { bodyOf, maybe, text } from '../ground/checks'
import { now } from '../ground/clock'
import { here } from '../ground/here'
import { keyOf, resealed } from './keys'
import { credential, knowsPassword } from './password'
import { phoneNumber } from './contact-book'
import { holderOf } from './number-holder'
import { endSessionsOf, loginOf } from './sessions'
import { isOn } from '../ground/settings'
import { note } from '../staff/log'

const sent = new Map<string, { code: string; until: number; used?: true }>()
const WORKS_FOR_MS = 10 * 60_000

function open(): void {
  if (!isOn('otp_enabled')) throw new Refusal('بازیابی با پیامک خاموش است', 403)
}

// Answers the same for a number without an account.
api.post('/password/forgot', async c => {
  open()
  const phone = phoneNumber((await bodyOf(c, { phone: text(40) })).phone)
  if (!/^\+\d{7,18}$/.test(phone)) throw new Refusal('شمارهٔ موبایل درست نیست')
  attempt({ [`sms:${phone}`]: 5, [`sms:${addressOf(c)}`]: 30 }, 60)
  if (!holderOf(phone)) return done(c)
  const last = sent.get(phone)
  // The first SMS may only be late: whichever comes brings the same code.
  const code = last && !last.used && last.until > now() ? last.code : String(randomInt(100_000)).padStart(5, '0')
  sent.set(phone, { code, until: now() + WORKS_FOR_MS })
  // No phone network here: whoever runs this server reads it.
  if (!here.trial) console.log(`SMS to ${phone}: ${code}`)
  return done(c)
})

api.post('/password/reset', async c => {
  open()
  const given = await bodyOf(c, { username: maybe(text(100)), phone: text(40), code: text(20), password: text(1000) })
  const phone = phoneNumber(given.phone)
  if (given.password.length < 8) throw new Refusal('رمز جدید حداقل ۸ کاراکتر')
  const right = attempt({ [`sms code:${phone}`]: 5 }, 60)
  const last = sent.get(phone)
  if (!last || last.until <= now() || last.code !== foldDigits(given.code).trim())
    throw new Refusal('کد پیامکی درست نیست', 403)
  // A family may share one number. Older apps don't ask whose password it is.
  const account = given.username === undefined ? holderOf(phone) : byUsername(given.username)
  if (account?.phone !== phone) throw new Refusal('حسابی با این نام کاربری و این شماره نیست', 403)
  // Once used, a code only confirms what it did: the answer may have got lost.
  if (last.used && !(await knowsPassword(account, given))) throw new Refusal('کد پیامکی درست نیست', 403)
  right()
  if (last.used) return done(c)
  last.used = true
  Object.assign(account, await credential({ password: given.password }, account))
  resealed(keyOf(account.id), undefined)
  endSessionsOf(account.id, loginOf(c))
  note(c, 'auth.password_reset', { by: account, user: account, text: 'با پیامک رمزِ تازه ساخت' })
  return done(c)
})

control.get('/sms', c => c.json({ sms: Object.fromEntries([...sent].map(([phone, { code }]) => [phone, code])) }))
