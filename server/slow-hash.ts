// Passwords and proofs are kept so that a stolen file gives no logins: salted and slow to guess.
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

const COST = { N: 2 ** 15, r: 8, p: 1, maxmem: 2 ** 26 }

function derive(secret: string, salt: Buffer): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    scrypt(secret, salt, 32, COST, (error, key) => { if (error) reject(error); else resolve(key) })
  })
}

/** The salt and the hash, as one text. */
export async function slowHash(secret: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64')}.${(await derive(secret, salt)).toString('base64')}`
}

/** Takes as long for a missing hash as for a wrong secret: the time tells nobody whether there is an account. */
export async function fits(secret: string, hash: string | undefined): Promise<boolean> {
  const [salt = '', key = ''] = (hash ?? '').split('.')
  const derived = await derive(secret, Buffer.from(salt, 'base64'))
  const kept = Buffer.from(key, 'base64')
  return kept.length === derived.length && timingSafeEqual(kept, derived)
}
