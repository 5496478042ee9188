/// <reference types="vite/types/importMeta.d.ts" />
// Where notifications and addresses lead. A subsystem names its places in `destinations.ts` of its own folder;
// the page and the background worker both read them here.

/** The server's fields of a push, or the parameters of an address. */
export type Notice = Record<string, string | number | boolean | undefined>

export interface Destination {
  /** What the worker tells an open page, and what the page's own announcement answers. */
  message: string
  /** The parameter of a start address, or one with the only value that leads there; without any a fresh start finds the way by itself. */
  address?: string
  /** What is to be opened there; nothing for a notice that leads elsewhere. */
  of: (notice: Notice) => string | number | undefined
}

const DESTINATIONS = Object.values(
  import.meta.glob<Destination[]>('../../*/destinations.ts', { eager: true, import: 'default' }),
).flat()

export interface Way {
  message: string
  value: string | number
  address: string
}

export function wayOf(notice: Notice): Way | undefined {
  for (const { message, address, of } of DESTINATIONS) {
    const value = of(notice)
    if (value)
      return {
        message,
        value,
        address: !address ? '/' : `/?${address.includes('=') ? address : `${address}=${encodeURIComponent(value)}`}`,
      }
  }
  return undefined
}

/** All places that a start address names; it may name several. */
export function waysIn(search: string): Way[] {
  const asked = new URLSearchParams(search)
  return DESTINATIONS.flatMap(({ message, address }) => {
    const [name, only] = address?.split('=') ?? []
    const value = name && asked.get(name)
    return value && value === (only ?? value) ? [{ message, value, address: '/' }] : []
  })
}
