// Links into this app: those the shell was opened with, and those tapped inside messages.
import { deviceMemory } from '../device'
import { API_ORIGINS, PUBLIC_HOST } from '../net/origins'
import { shell } from '../shell'
import { APP_LINK, handleInviteHash, REFERRAL, referralHere } from './links'

/** Takes the link that opened the shell, if one did. */
export function takeShellLink(): void {
  const link = shell('linkTake')
  const referral = link && referralHere(link)
  const hash = link && hashOf(link)
  if (referral) deviceMemory.set(REFERRAL, referral)
  if (hash) follow(hash)
}

export function openOwnLinks(): void {
  document.addEventListener('click', event => {
    const link = (event.target as Element).closest?.<HTMLAnchorElement>('a.msg-link')
    const url = link && parsed(link.href)
    if (!url || !ownHosts().includes(url.host) || !APP_LINK.test(url.hash)) return
    // The system's browser would take over.
    event.preventDefault()
    follow(url.hash)
  })
}

const ownHosts = (): string[] => [location.host, PUBLIC_HOST, ...API_ORIGINS.map(origin => parsed(origin)?.host ?? '')]

/** The link's own hash, or the one that its query stands for. */
function hashOf(link: string): string | undefined {
  const url = parsed(link)
  if (!url) return undefined
  const query = url.searchParams
  const hash =
    url.hash ||
    (query.get('join')
      ? `#join=${query.get('join')}`
      : query.get('u')
        ? `#u=${query.get('u')}`
        : `#@${query.get('c') ?? ''}`)
  return APP_LINK.test(hash) ? hash : undefined
}

/** The page's listener for changes of the hash opens it; an unchanged hash makes no change. */
function follow(hash: string): void {
  if (location.hash === hash) void handleInviteHash()
  else location.hash = hash
}

function parsed(address: string): URL | null {
  try {
    return new URL(address)
  } catch {
    return null /* not an address */
  }
}
