/** Copies a text. False when the device refuses every way; never fails. */
export async function copyText(text: string): Promise<boolean> {
  try {
    // Pages served without TLS have no clipboard.
    if (!navigator.clipboard?.writeText) return copyFallback(text)
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyFallback(text) /* refused, for example because the tap is too long ago */
  }
}

function copyFallback(text: string): boolean {
  const before = document.activeElement
  const field = document.createElement('textarea')
  field.value = text
  field.setAttribute('style', 'position: fixed; inset: 0 auto auto 0; opacity: 0; pointer-events: none')
  document.body.append(field)
  try {
    field.focus({ preventScroll: true })
    field.select()
    return document.execCommand('copy')
  } catch {
    return false /* a browser without the command */
  } finally {
    field.remove()
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}

/**
 * Copies a text that is still on its way. Some phones grant the clipboard only within the tap, so the writing starts at once.
 * Fails when the text does.
 */
export async function copyTextLater(pending: Promise<string | null | undefined>): Promise<boolean> {
  const text = pending.then(value => value ?? '')
  try {
    const blob = text.then(words => new Blob([words], { type: 'text/plain' }))
    blob.catch(() => {
      /* the caller hears of it through `text` below */
    })
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': blob })])
    return true
  } catch {
    return copyText(await text) /* no typed items here, or refused */
  }
}
