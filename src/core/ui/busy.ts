import { giveBack } from './focus'
import { nodes, html } from '../markup'

/** Runs the button's work: one run at a time, relabelled and disabled while it lasts, always released. */
export async function busyButton(button: HTMLButtonElement, label: string, work: () => unknown): Promise<void> {
  if (button.classList.contains('is-busy')) return
  const content = [...button.childNodes]
  const hadFocus = document.activeElement === button
  button.classList.add('is-busy')
  button.disabled = true
  button.replaceChildren(
    nodes(html`
      <span class="spinner"></span>
      ${label}
    `),
  )
  try {
    await work()
  } finally {
    button.replaceChildren(...content)
    button.disabled = false
    button.classList.remove('is-busy')
    // A disabled button loses the keyboard's place.
    if (hadFocus) giveBack(button)
  }
}
