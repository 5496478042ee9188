// Fingers for tests. `timeStamp` is the test's own clock.

export interface Finger {
  id?: number
  x?: number
  y?: number
  time?: number
}

export function pointer(
  target: Element,
  kind: 'down' | 'move' | 'up' | 'cancel',
  { id = 1, x = 0, y = 0, time = 0 }: Finger = {},
): void {
  const event = new PointerEvent(`pointer${kind}`, {
    bubbles: true,
    pointerId: id,
    pointerType: 'touch',
    isPrimary: id === 1,
    clientX: x,
    clientY: y,
  })
  Object.defineProperty(event, 'timeStamp', { value: time })
  target.dispatchEvent(event)
}
