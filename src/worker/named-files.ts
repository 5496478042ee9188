/** The scripts and styles without which a page stays blank. */
export function filesNamedBy(page: string): string[] {
  return [
    ...new Set(
      [...page.matchAll(/<(?:script|link)\b[^>]*?\b(?:src|href)="(\/[^"]+\.(?:js|css))"/g)].map(([, file]) => file!),
    ),
  ]
}

/** All that a page can't do without when there is no network: the build names what the chats need in its head. */
export function filesNeededBy(page: string): string[] {
  const chats = /<meta name="chats" content="([^"]+)"/.exec(page)?.[1]?.split(' ') ?? []
  return [...filesNamedBy(page), ...chats.map(file => `/assets/${file}`)]
}

/** The app's own page: it names what was built. */
export const isApp = (page: string): boolean => filesNamedBy(page).some(file => file.startsWith('/assets/'))

/** Half a page names its files too, and would stay blank. */
export const isWholeApp = (page: string): boolean => isApp(page) && page.includes('</html>')
