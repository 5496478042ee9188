/** One call of the page into the shell, such as "otaReady" or "Push.register". */
export interface ShellCall {
  name: string
  values: unknown[]
}

export const calls: ShellCall[] = []

/** The same members, each call noted; the frame around the phone hears of it too. */
export function recorded<T extends object>(members: T, prefix = ''): T {
  return Object.fromEntries(
    Object.entries(members).map(([name, member]) => [
      name,
      typeof member !== 'function'
        ? (member as unknown)
        : (...values: unknown[]) => {
            const call = { name: prefix + name, values }
            calls.push(call)
            if (parent !== window) parent.postMessage({ shellCall: call.name }, location.origin)
            return (member as (...values: unknown[]) => unknown)(...values)
          },
    ]),
  ) as T
}
