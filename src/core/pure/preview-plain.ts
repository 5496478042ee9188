/** A message's text on one line: spoilers stay covered, the signs of formatting go. */
export function previewPlain(text?: string | null): string {
  return (text ?? '')
    .replace(/\|\|[^|\n]+\|\|/g, '▒▒▒▒')
    .replace(/\*\*|__|~~|`/g, '')
    .split('\n')
    .map(line => line.replace(/^>\s?/, '').trim())
    .filter(Boolean)
    .join(' ')
}
