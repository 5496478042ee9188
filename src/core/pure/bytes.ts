// Bytes and their text forms, for the page and the background worker alike.

export type Bytes = Uint8Array<ArrayBuffer>

export function toBase64(data: ArrayBuffer | Uint8Array): string {
  const bytes = data instanceof Uint8Array ? data : new Uint8Array(data)
  let text = ''
  // In slices: a whole file as arguments would overflow the stack.
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

export function fromBase64(text: string): Bytes {
  return Uint8Array.from(atob(text), sign => sign.charCodeAt(0))
}

/** The address-safe alphabet, padding optional. */
export function fromBase64Url(text: string): Bytes {
  return fromBase64(text.replace(/-/g, '+').replace(/_/g, '/').replace(/=+$/, ''))
}

export function toHex(data: ArrayBuffer | Uint8Array): string {
  return [...(data instanceof Uint8Array ? data : new Uint8Array(data))].map(byte => byte.toString(16).padStart(2, '0')).join('')
}

export function utf8(text: string): Bytes { return new TextEncoder().encode(text) }
export function fromUtf8(data: ArrayBuffer | Uint8Array): string { return new TextDecoder().decode(data) }

export function randomBytes(count: number): Bytes { return crypto.getRandomValues(new Uint8Array(count)) }
