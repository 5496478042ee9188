/** The scripts and styles without which a page stays blank. */
export function filesNamedBy(page: string): string[] {
  return [
    ...new Set(
      [...page.matchAll(/<(?:script|link)\b[^>]*?\b(?:src|href)="(\/[^"]+\.(?:js|css))"/g)].map(([, file]) => file!),
    ),
  ]
}

/** The app's own page: it names what was built. */
export const isApp = (page: string): boolean => filesNamedBy(page).some(file => file.startsWith('/assets/'))
