/** Other tabs of the app wait until this has ended. Browsers without locks let each go its way. */
export async function onlyTab(name: string, work: () => Promise<void>): Promise<void> {
  const locks = navigator.locks as LockManager | undefined
  await (locks ? locks.request(`vesk:${name}`, work) : work())
}
