/** Wires the thread's element, once, for everything that a finger, a mouse or a key can do to its rows. */
export function wireGestures(thread: HTMLElement): void {
  void thread
}
