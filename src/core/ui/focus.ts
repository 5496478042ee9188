// The place of the keyboard, and with it of whoever listens to the screen: what is drawn anew must not lose it.

export function focused(): HTMLElement | null {
  const at = document.activeElement
  return at instanceof HTMLElement && at !== document.body ? at : null
}

/** Gives the focus back, unless something else has it by now. What was drawn anew meanwhile is known by its id or its data. */
export function giveBack(before: HTMLElement | null): void {
  if (!before || focused()) return
  const marks = [...before.attributes].filter(({ name }) => (before.id ? name === 'id' : name.startsWith('data-')))
  const place =
    before.isConnected || !marks.length
      ? before
      : document.querySelector<HTMLElement>(marks.map(({ name, value }) => `[${name}="${CSS.escape(value)}"]`).join(''))
  place?.focus({ preventScroll: true })
}

/** A screen that has taken another's place begins at its heading, unless something on it has the focus: whoever listens hears where they are. */
export function beginAtHeading(screen: HTMLElement): void {
  const at = focused()
  if (at && at !== screen) return
  const heading = screen.querySelector<HTMLElement>('h1') ?? screen
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
}
