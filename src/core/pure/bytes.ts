// Bytes and their text forms, for the page and the background worker alike.

export type Bytes = Uint8Array<ArrayBuffer>

export function toBase64(data: ArrayBuffer | Uint8Array): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data)
  let text = ''
  // In slices: a whole file as arguments would overflow the stack.
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

const native = (Uint8Array as unknown as { fromBase64?(text: string): Bytes }).fromBase64?.bind(Uint8Array)
export function fromBase64(text: string): Bytes {
  if (native) return native(text)
  const signs = atob(text)
  // A plain loop: `Uint8Array.from` takes five times as long, and every message has five such texts.
  const bytes = new Uint8Array(signs.length)
  for (let at = 0; at < signs.length; at++) bytes[at] = signs.charCodeAt(at)
  return bytes
}

/** The address-safe alphabet, padding optional. */
export function fromBase64Url(text: string): Bytes {
  return fromBase64(text.replace(/-/g, '+').replace(/_/g, '/').replace(/=+$/, ''))
}

const encoder = new TextEncoder()
const decoder = new TextDecoder()
export function utf8(text: string): Bytes {
  return encoder.encode(text)
}
export function fromUtf8(data: ArrayBuffer | Uint8Array): string {
  return decoder.decode(data)
}

export function randomBytes(count: number): Bytes {
  return crypto.getRandomValues(new Uint8Array(count))
}
/** Small letters and digits, one for each byte. */
export function toLetters(bytes: Bytes): string {
  return Array.from(bytes, byte => (byte % 36).toString(36)).join('')
}
