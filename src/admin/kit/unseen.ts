/** Signs that nobody sees, copied along from chats and pages: with them no address, name or code works. Half-spaces aren't among them. */
export function withoutUnseen(text: string): string {
  return text.replace(/[\u200B\u200E\u200F\u202A-\u202E\u2060\u2066-\u2069\uFEFF]/g, '')
}
