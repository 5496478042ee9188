// The second step of signing in: six digits from an authenticator app (RFC 6238).
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { admin, type Account } from './accounts'
import { api, done, Refusal } from '../ground/api'
import { attempt } from '../ground/attempts'
import { base64, bodyOf, matching, maybe, text, type Read } from '../ground/checks'
import { now } from '../ground/clock'
import { needOwner } from './password'
import { note } from '../staff/log'

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'

function base32(bytes: Uint8Array): string {
  const bits = [...bytes].map(byte => byte.toString(2).padStart(8, '0')).join('')
  return (bits.match(/.{1,5}/g) ?? []).map(five => ALPHABET[parseInt(five.padEnd(5, '0'), 2)]).join('')
}

function fromBase32(text: string): Buffer {
  const bits = Array.from(text, sign => ALPHABET.indexOf(sign).toString(2).padStart(5, '0')).join('')
  return Buffer.from((bits.match(/.{8}/g) ?? []).map(byte => parseInt(byte, 2)))
}

/** The code of one half minute. */
export function codeAt(secret: string, step: number): string {
  const counter = Buffer.alloc(8)
  counter.writeBigUInt64BE(BigInt(step))
  const hash = createHmac('sha1', fromBase32(secret)).update(counter).digest()
  const at = hash[19]! & 15
  return String((hash.readUInt32BE(at) & 0x7fff_ffff) % 1_000_000).padStart(6, '0')
}

/** Takes a code once; a phone's clock may be half a minute off. The page that has used it may ask again, because the answer got lost. */
export function takeCode({ id, second_factor: factor }: Account, code: string, page?: string): void {
  const right = attempt({ [`code:${id}`]: 10 })
  const current = Math.floor(now() / 30_000)
  const step =
    factor &&
    [current, current - 1, current + 1].find(
      step =>
        (step > factor.used || (step === factor.used && !!page && page === factor.used_by)) &&
        timingSafeEqual(Buffer.from(codeAt(factor.secret, step)), Buffer.from(code)),
    )
  if (step === undefined) throw new Refusal('کدِ شش‌رقمی درست نیست', 403, { need2fa: true })
  Object.assign(factor!, { used: step, used_by: page })
  right()
}

export const sixDigits = matching(/^\d{6}$/)
/** What a sign-in brings for it: the code, and a secret of the page on which it was typed. */
export const codeAndPage = { code: maybe(sixDigits), page: maybe(text(100, 8)) }

/** Refuses a sign-in that lacks the second step; the client then shows a field for it. */
export function secondStep(account: Account, { code, page }: Read<typeof codeAndPage>): void {
  if (!account.second_factor?.on) return
  if (!code) throw new Refusal('این حساب ورود دومرحله‌ای دارد — کدِ شش‌رقمی را وارد کن', 403, { need2fa: true })
  takeCode(account, code, page)
}

api.get('/admin/2fa/status', c => c.json({ enabled: !!admin(c).second_factor?.on }))

api.post('/admin/2fa/setup', c => {
  const me = admin(c)
  if (me.second_factor?.on) throw new Refusal('ورود دومرحله‌ای همین حالا روشن است', 409)
  const secret = base32(randomBytes(20))
  me.second_factor = { secret, on: false, used: 0 }
  return c.json({ secret, uri: `otpauth://totp/Vesk:${encodeURIComponent(me.username)}?secret=${secret}&issuer=Vesk` })
})

for (const on of [true, false]) {
  api.post(`/admin/2fa/${on ? 'enable' : 'disable'}`, async c => {
    const me = admin(c)
    const factor = me.second_factor
    const { code, auth } = await bodyOf(c, { code: sixDigits, auth: maybe(base64(32)) })
    // Asked for again because the answer got lost: this code has done it already.
    if (on ? factor?.on && codeAt(factor.secret, factor.used) === code : !factor) return done(c)
    // Turned on by a stranger, it would keep its owner out.
    if (on) await needOwner(c, auth)
    takeCode(me, code)
    if (on) me.second_factor!.on = true
    else delete me.second_factor
    note(c, `auth.two_step_${on ? 'on' : 'off'}`, {
      user: me,
      text: `ورودِ دومرحله‌ای را ${on ? 'روشن' : 'خاموش'} کرد`,
    })
    return done(c)
  })
}
