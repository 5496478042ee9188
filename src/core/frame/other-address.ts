// The page's own address is blocked here, and another one answers: it is offered.
import { $ } from '../dom'
import { element, html } from '../markup'
import { ownAddressAnswers, reachableAltOrigin } from '../net/origins'

let other = ''

/** On a line that is merely slow, another address is no better. */
export async function findOther(): Promise<string> {
  const [answers, found] = await Promise.all([ownAddressAnswers(), reachableAltOrigin()])
  return answers ? '' : found
}

/** Never by itself: the other address is another website, where one has to sign in again. It lies where nothing is tapped without the server: over a section's title, and on the home over the name of who is signed in. */
export function offerAddress(found = other): void {
  other = found
  if (!other) return $('#cbAlt')?.remove()
  const head = $('#mainView > .screen-head, .home-bar')
  if (!head || $('#cbAlt', head)) return
  const button = element(html`
    <button id="cbAlt">
      <small>اتصال به سرور برقرار نمی‌شود</small>
      رفتن به نشانیِ جایگزین
    </button>
  `)
  button.onclick = () => {
    location.href = `${other}/`
  }
  head.append(button)
}
