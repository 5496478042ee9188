/** A person, as somebody else's device wrote them into a message. */
export interface ContactCard {
  name: string
  username: string
  phone: string
}

/** Whatever doesn't read as a card counts as an empty one. */
export function contactCard(text: string): ContactCard {
  let card: Record<string, unknown> = {}
  try {
    card = Object(JSON.parse(text)) as Record<string, unknown>
  } catch {
    /* not a card: an empty one */
  }
  const field = (key: keyof ContactCard): string => (typeof card[key] === 'string' ? card[key].trim() : '')
  return { name: field('name'), username: field('username').replace(/^@/, ''), phone: field('phone') }
}
