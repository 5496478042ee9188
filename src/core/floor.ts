// What the app calls and the oldest phones' browsers lack. The type check knows nothing else that they lack.
declare global {
  interface Array<T> {
    at(index: number): T | undefined
    findLast(matches: (value: T, index: number) => unknown): T | undefined
  }
  interface ObjectConstructor {
    hasOwn(object: object, key: PropertyKey): boolean
  }
}

/** Adds a missing function. Like the browser's own ones it isn't seen by loops over an object's keys. */
const lend = (owner: object, name: string, value: unknown): void => {
  if (!(name in owner)) Object.defineProperty(owner, name, { value, writable: true, configurable: true })
}

lend(Object, 'hasOwn', (object: object, key: PropertyKey) => Object.prototype.hasOwnProperty.call(object, key))
lend(Array.prototype, 'at', function <T>(this: T[], index: number) {
  return this[index < 0 ? this.length + index : index]
})
lend(Array.prototype, 'findLast', function <T>(this: T[], matches: (value: T, index: number) => unknown) {
  for (let at = this.length - 1; at >= 0; at--) if (matches(this[at]!, at)) return this[at]
  return undefined
})

// What is heard until a signal ends it would be heard for ever: a tap swallowed once as the second of two would never work again.
// eslint-disable-next-line typescript/unbound-method -- it is called with its target below
const { addEventListener } = EventTarget.prototype
let signals = false
new EventTarget().addEventListener('', null, {
  get signal() {
    signals = true
    return undefined
  },
})
if (!signals) {
  EventTarget.prototype.addEventListener = function (this: EventTarget | undefined, kind, heard, how) {
    const target = this ?? globalThis
    const signal = typeof how === 'object' ? how.signal : undefined
    if (signal?.aborted) return
    addEventListener.call(target, kind, heard, how)
    signal?.addEventListener('abort', () => target.removeEventListener(kind, heard, how))
  }
}

// The style sheet does the rest.
if (!('inert' in HTMLElement.prototype)) {
  Object.defineProperty(HTMLElement.prototype, 'inert', {
    get(this: HTMLElement) {
      return this.hasAttribute('inert')
    },
    set(this: HTMLElement, on: boolean) {
      this.toggleAttribute('inert', on)
    },
  })
}

export {}
