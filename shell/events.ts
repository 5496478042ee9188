type Listener = (value: never) => void

/** The events of one plugin: the page listens, the controls fire. */
export function pluginEvents(): {
  on: (event: string, listener: Listener) => void
  fire: (event: string, value?: unknown) => void
} {
  const listeners = new Map<string, Listener[]>()
  return {
    on: (event, listener) => {
      listeners.set(event, [...(listeners.get(event) ?? []), listener])
    },
    fire: (event, value) => {
      for (const listener of listeners.get(event) ?? []) listener(value as never)
    },
  }
}
