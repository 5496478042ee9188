const last = new Map<string, Promise<void>>()

/** What has the same name is done one after another, in all tabs of the app. Browsers without locks know only this one. */
export async function onlyTab(name: string, work: () => Promise<void>): Promise<void> {
  const locks = navigator.locks as LockManager | undefined
  if (locks) return locks.request(`vesk:${name}`, work)
  const turn = (last.get(name) ?? Promise.resolve()).then(work, work)
  last.set(name, turn)
  return turn
}
