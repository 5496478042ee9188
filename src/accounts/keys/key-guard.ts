// Splits a password, or the recovery code, into a proof for the server and a key that never leaves the device.
import { fromBase64, randomBytes, toBase64, utf8, type Bytes } from '../../core/pure/bytes'
import { aesKey, openWith, sealWith } from './aes'

/** Built in, never taken from the server: fewer rounds would make a password cheap to guess. */
const ROUNDS = 310_000
/** Without 0, 1, I, L and O, which are misread when a code is copied by hand. */
const CODE_SIGNS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

/**
 * One password typed on any keyboard must give the same bytes. This is part of every stored proof and sealed key,
 * so it shares no code with other foldings and never changes.
 */
function norm(text: string | null | undefined): string {
  let folded = text ?? ''
  try {
    folded = folded.normalize('NFKC')
  } catch {
    /* a platform without normalisation: the text goes on as it was */
  }
  return folded
    .replace(/[\u064A\u0649]/g, '\u06CC')
    .replace(/\u0643/g, '\u06A9')
    .replace(/\u06C0/g, '\u0647')
    .replace(/[\u0660-\u0669]/g, digit => String(digit.charCodeAt(0) - 0x0660))
    .replace(/[\u06F0-\u06F9]/g, digit => String(digit.charCodeAt(0) - 0x06f0))
    .replace(/[\u200C-\u200F\uFEFF]/g, '')
}

/** A recovery code as typed back: case, hyphens, blanks and the digits' script don't matter. */
function normCode(code: string | null | undefined): string {
  return (code ?? '')
    .replace(/[\u06F0-\u06F9]/g, digit => String(digit.charCodeAt(0) - 0x06f0))
    .replace(/[\u0660-\u0669]/g, digit => String(digit.charCodeAt(0) - 0x0660))
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
}

/** Both halves come from one derivation; neither can be computed from the other. */
async function split(
  secret: string,
  salt: string,
  proofLabel: string,
  keyLabel: string,
): Promise<{ proof: string; kek: CryptoKey }> {
  const password = await crypto.subtle.importKey('raw', utf8(secret), 'PBKDF2', false, ['deriveBits'])
  const bits = await crypto.subtle.deriveBits(
    { name: 'PBKDF2', hash: 'SHA-256', salt: fromBase64(salt), iterations: ROUNDS },
    password,
    256,
  )
  const master = await crypto.subtle.importKey('raw', bits, 'HKDF', false, ['deriveBits'])
  const half = (label: string): Promise<ArrayBuffer> =>
    crypto.subtle.deriveBits({ name: 'HKDF', hash: 'SHA-256', salt: new Uint8Array(), info: utf8(label) }, master, 256)
  return { proof: toBase64(await half(proofLabel)), kek: await aesKey(await half(keyLabel)) }
}

async function fromPassword(password: string, salt: string): Promise<{ authProof: string; kek: CryptoKey }> {
  const { proof, kek } = await split(norm(password), salt, 'vesk-auth-v2', 'vesk-kek-v2')
  return { authProof: proof, kek }
}

async function fromCode(code: string, salt: string): Promise<{ auth: string; kek: CryptoKey }> {
  const { proof, kek } = await split(normCode(code), salt, 'vesk-rc-auth-v2', 'vesk-rc-kek-v2')
  return { auth: proof, kek }
}

function makeCode(): string {
  const sign = (): string => {
    // 248 is 8 × 31: the bytes above it would make some signs likelier than others.
    let byte: number
    do byte = randomBytes(1)[0]!
    while (byte >= 248)
    return CODE_SIGNS[byte % 31]!
  }
  return Array.from({ length: 4 }, () => sign() + sign() + sign() + sign()).join('-')
}

async function wrap(kek: CryptoKey, jwk: JsonWebKey): Promise<string> {
  const { iv, sealed } = await sealWith(kek, utf8(JSON.stringify(jwk)))
  return JSON.stringify({ v: 2, i: iv, c: sealed })
}

async function unwrap(kek: CryptoKey, blob: string): Promise<JsonWebKey> {
  const { v, i, c } = JSON.parse(blob) as { v?: unknown; i: string; c: string }
  if (v !== 2) throw new Error('not a v2 blob')
  return JSON.parse(await openWith(kek, i, c)) as JsonWebKey
}

export const KG = {
  supported: typeof globalThis.crypto?.subtle?.deriveBits === 'function',
  norm,
  fromPassword,
  fromCode,
  makeCode,
  wrap,
  unwrap,
  b64: (bytes: ArrayBuffer | Bytes): string => toBase64(bytes),
}
