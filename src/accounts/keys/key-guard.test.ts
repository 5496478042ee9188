import { createDecipheriv, hkdfSync, pbkdf2Sync } from 'node:crypto'
import { expect, test } from 'vitest'
import { KG } from './key-guard'
import vectors from './vectors.json'

const { identity, password, code, older } = vectors

test.each([
  ['\u0643\u0644\u064A\u062F \u0649', '\u06A9\u0644\u06CC\u062F \u06CC'],
  ['\u0660\u0665\u0669 \u06F0\u06F4\u06F9', '059 049'],
  ['\u06C0 \u06D5\u0654', '\u0647 \u0647'],
  ['\uFEFFمی\u200Cروم\u200D\u200E\u200F', 'میروم'],
  ['Ａｂ１', 'Ab1'],
  [null, ''],
])('a password typed as %j folds to %j', (typed, folded) => {
  expect(KG.norm(typed)).toBe(folded)
})

test('a password from any keyboard gives the stored proof and opens the stored key', async () => {
  for (const typed of password.typed) {
    const { authProof, kek } = await KG.fromPassword(typed, password.salt)
    expect(authProof).toBe(password.proof)
    expect(await KG.unwrap(kek, password.sealed)).toEqual(identity.jwk)
  }
})

test('a recovery code typed back in any form opens its copy', async () => {
  for (const typed of code.typed) {
    const { auth, kek } = await KG.fromCode(typed, code.salt)
    expect(auth).toBe(code.proof)
    expect(await KG.unwrap(kek, code.sealed)).toEqual(identity.jwk)
  }
})

test('what is sealed here opens elsewhere, and only there', async () => {
  const { kek } = await KG.fromPassword(password.typed[0]!, password.salt)
  const blob = await KG.wrap(kek, identity.jwk)
  expect(Object.keys(JSON.parse(blob) as object)).toEqual(['v', 'i', 'c'])
  const { i, c } = JSON.parse(blob) as { i: string; c: string }
  const master = pbkdf2Sync(password.folded, Buffer.from(password.salt, 'base64'), 310_000, 32, 'sha256')
  const sealed = Buffer.from(c, 'base64')
  const opening = createDecipheriv(
    'aes-256-gcm',
    Buffer.from(hkdfSync('sha256', master, '', 'vesk-kek-v2', 32)),
    Buffer.from(i, 'base64'),
  )
  opening.setAuthTag(sealed.subarray(-16))
  expect(JSON.parse(Buffer.concat([opening.update(sealed.subarray(0, -16)), opening.final()]).toString())).toEqual(
    identity.jwk,
  )

  const other = await KG.fromPassword('another', password.salt)
  await expect(KG.unwrap(other.kek, blob)).rejects.toThrow()
  await expect(KG.unwrap(kek, older.sealed)).rejects.toThrow('not a v2 blob')
  await expect(KG.unwrap(kek, blob.replace('"v":2', '"v":"2"'))).rejects.toThrow('not a v2 blob')
})

test('a code is four groups of four easily read signs', () => {
  const codes = Array.from({ length: 200 }, KG.makeCode)
  for (const made of codes) expect(made).toMatch(/^([A-HJKMNP-Z2-9]{4}-){3}[A-HJKMNP-Z2-9]{4}$/)
  expect(new Set(codes.join('').replaceAll('-', '')).size).toBe(31)
})
