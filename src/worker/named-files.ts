/** The scripts and styles without which a page stays blank. */
export function filesNamedBy(page: string): string[] {
  return [...page.matchAll(/<(?:script|link)\b[^>]*?\b(?:src|href)="(\/[^"]+\.(?:js|css))"/g)].map(([, file]) => file!)
}
