/*
 * Times the app's opening of 200 sealed messages against the bare Web Crypto calls that the same
 * messages need, and returns the ratio of the fastest rounds. The messages are sealed in the page
 * with the app's own `encryptFor`, for the public key of the account just signed up, so the page
 * holds the private key that opens them. Both sides work on the same sealed data and alternate
 * within each round.
 */
import { chromium } from '@playwright/test'
import { buildPage } from '../scripts/build'
import { CHROMIUM } from '../tests/helpers/chromium'
import { ready, signUp } from '../tests/helpers/people'
import { OwnServer } from '../tests/helpers/server'
import type { App } from '../src/core/app'
import type { State } from '../src/core/state'
import type { Message } from '../src/conversation/types'

const MESSAGES = 200
const ROUNDS = 101

declare const vesk: { app: App; S: State }

/** Opening a thread's worth of sealed messages, against nothing but the cryptography in them, one after another. */
export async function sealedMessages(out: string): Promise<number> {
  const trial = `${out}-trial`
  buildPage(trial, 'trial')
  const server = await OwnServer.start(trial)
  const browser = await chromium.launch({ executablePath: CHROMIUM })
  try {
    const context = await browser.newContext({ baseURL: server.address, serviceWorkers: 'block' })
    await signUp(context)
    const page = await context.newPage()
    // The compiler puts names on functions with a helper that the page doesn't have.
    await page.addInitScript('globalThis.__name = named => named')
    await page.goto('/')
    await ready(page)
    return await page.evaluate(
      async ([count, rounds]) => {
        const { E2EE, e2eeDecryptMessages } = vesk.app
        const { pub } = (await (await fetch('/api/e2ee/me')).json()) as { pub: string }
        const pubKey = (await E2EE.importPubKey(pub))!
        const sealed: Message[] = []
        // The ids run from 1 to 200. Each message is sealed for a single recipient, so `keys[0]`
        // is the one that belongs to it.
        while (sealed.length < count) {
          const id = sealed.length + 1
          const { body, keys } = await E2EE.encryptFor(`سلام، این پیامِ شمارهٔ ${id} است`, [{ userId: 1, pubKey }])
          sealed.push({
            id,
            chat_id: 1,
            sender_id: 2,
            created_at: 0,
            type: 'text',
            enc: 1,
            text: body,
            enc_key: keys[0]!.payload,
          })
        }

        const curve = { name: 'ECDH', namedCurve: 'P-256' }
        // Only the key material is passed on. A `key_ops` member in the JWK would have to permit
        // `deriveKey`, or the import would be refused.
        const { kty, crv, x, y, d } = (await E2EE.exportPriv())!
        const own = await crypto.subtle.importKey('jwk', { kty, crv, x, y, d }, curve, false, ['deriveKey'])
        const bytes = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(atob(text), sign => sign.charCodeAt(0))
        // Parsing and base64 are done once, ahead of the clock, so the bare side is timed on
        // cryptography alone.
        const parts = sealed.map(({ text, enc_key }) => {
          const { eph, iv, wk } = JSON.parse(enc_key!) as Record<string, string>
          const body = JSON.parse(text) as Record<string, string>
          return { eph: bytes(eph!), iv: bytes(iv!), wk: bytes(wk!), bodyIv: bytes(body.iv!), ct: bytes(body.ct!) }
        })
        // For each message, the sender's one-time public key and the own private key give a
        // wrapping key, that unwraps the message key, and the message key opens the body. Each
        // step needs the result of the one before. AES-GCM checks what it opens, so a wrong key
        // rejects and ends the measurement instead of giving a quick number.
        const bare = async (): Promise<void> => {
          for (const { eph, iv, wk, bodyIv, ct } of parts) {
            const theirs = await crypto.subtle.importKey('spki', eph, curve, true, [])
            const wrapping = await crypto.subtle.deriveKey(
              { name: 'ECDH', public: theirs },
              own,
              { name: 'AES-GCM', length: 256 },
              false,
              ['unwrapKey'],
            )
            const key = await crypto.subtle.unwrapKey('raw', wk, wrapping, { name: 'AES-GCM', iv }, 'AES-GCM', false, [
              'decrypt',
            ])
            await crypto.subtle.decrypt({ name: 'AES-GCM', iv: bodyIv }, key, ct)
          }
        }

        // The work is awaited before the clock is read, so the time covers the whole chain of
        // promises and not just its start.
        const time = async (work: () => Promise<unknown>): Promise<number> => {
          const start = performance.now()
          await work()
          return performance.now() - start
        }
        const ours: number[] = []
        const least: number[] = []
        for (let round = 0; round < rounds; round++) {
          // Opening marks the messages themselves with `_dec`, so each round gets an unopened
          // copy, made before the clock starts.
          const fresh = structuredClone(sealed)
          ours.push(await time(() => e2eeDecryptMessages(fresh)))
          // Messages left sealed would make a round look quick, so one that didn't open ends the
          // measurement. The check itself isn't timed.
          if (!fresh.every(message => message._dec)) throw new Error('Some did not open')
          least.push(await time(bare))
        }
        // Whatever else runs on the machine can only slow a round down.
        return Math.min(...ours) / Math.min(...least)
      },
      [MESSAGES, ROUNDS] as const,
    )
  } finally {
    await browser.close()
    await server.end()
  }
}
