// What a tapped notification or one of the installed app's shortcuts put into the address.
import { announcedNamed } from '../announce'
import { waysIn } from '../pure/destinations'
import { follow } from './destinations'
import { switchTab } from './dock'

/** By then the first screen stands, and what opens comes over it. */
const AFTER_MS = 80

export function followStartParameters(): void {
  const section = new URLSearchParams(location.search).get('go') ?? ''
  const ways = waysIn(location.search)
  const linked = section === 'chat' || announcedNamed('sections', section)?.linked
  if (!linked && !ways.length) return
  // A reload is no second tap. Back stays armed in the same entry.
  history.replaceState(history.state, '', `/${location.hash}`)
  setTimeout(() => {
    if (linked) switchTab(section)
    for (const { message, value } of ways) void follow(message, value)
  }, AFTER_MS)
}
