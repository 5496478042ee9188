// Passwords and proofs are kept so that a stolen file gives no logins: salted and slow to guess.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { here } from './here'

/** Tests sign in hundreds of times; they can't wait for what keeps guessers waiting. */
const rounds = (): number => (here.trial ? 2 ** 10 : 2 ** 15)

function derive(secret: string, salt: Buffer, N: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(secret, salt, 32, { N, r: 8, p: 1, maxmem: 2 ** 26 }, (error, key) => {
      if (error) reject(error)
      else resolve(key)
    })
  })
}

/** Rounds, salt and hash, as one text. */
export async function slowHash(secret: string): Promise<string> {
  const salt = randomBytes(16)
  return [rounds(), salt.toString('base64'), (await derive(secret, salt, rounds())).toString('base64')].join('.')
}

/** Takes as long for a missing hash as for a wrong secret: the time tells nobody whether there is an account. */
export async function fits(secret: string, hash: string | undefined): Promise<boolean> {
  const [cost, salt = '', key = ''] = (hash ?? '').split('.')
  const derived = await derive(secret, Buffer.from(salt, 'base64'), Number(cost) || rounds())
  const kept = Buffer.from(key, 'base64')
  return kept.length === derived.length && timingSafeEqual(kept, derived)
}
