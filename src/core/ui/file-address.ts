// Addresses under which the page shows a local file. Each holds the file in memory until it is given up.

const addresses = new WeakMap<Blob, { url: string; users: number }>()

/** The file's address; everyone who asks gives it up again with `dropUrl`. */
export function urlOf(file: Blob): string {
  const address = addresses.get(file) ?? { url: URL.createObjectURL(file), users: 0 }
  address.users++
  addresses.set(file, address)
  return address.url
}

export function dropUrl(file: Blob): void {
  const address = addresses.get(file)
  if (!address || --address.users > 0) return
  addresses.delete(file)
  URL.revokeObjectURL(address.url)
}
