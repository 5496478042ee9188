// Addresses under which the page shows a local file. Each holds the file in memory until it is given up.

const addresses = new WeakMap<Blob, { url: string; users: number }>()
/** Those of files that somebody has picked on this device. What came from others is no `File`. */
const picked = new Set<string>()
export const isPicked = (url: string): boolean => picked.has(url)

/** The file's address; everyone who asks gives it up again with `dropUrl`. */
export function urlOf(file: Blob): string {
  const address = addresses.get(file) ?? { url: URL.createObjectURL(file), users: 0 }
  address.users++
  addresses.set(file, address)
  if (file instanceof File) picked.add(address.url)
  return address.url
}

export function dropUrl(file: Blob): void {
  const address = addresses.get(file)
  if (!address || --address.users > 0) return
  addresses.delete(file)
  picked.delete(address.url)
  URL.revokeObjectURL(address.url)
}
