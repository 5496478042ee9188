/** What is put off, with the time at which it is done. */
export const putOff = new Map<() => unknown, { at: number; timer: ReturnType<typeof setTimeout> }>()

/** Does it once, in `ms` at the latest, however often somebody asks for it meanwhile. */
export function soon(deed: () => unknown, ms: number): void {
  const at = performance.now() + ms
  const before = putOff.get(deed)
  if (before && before.at <= at) return
  clearTimeout(before?.timer)
  const timer = setTimeout(() => {
    putOff.delete(deed)
    void deed()
  }, ms)
  putOff.set(deed, { at, timer })
}
