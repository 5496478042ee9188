// Reads address books as phones hand them over: vCard files. With its photos one may be large, so it is read piece by piece as it
// comes in, and nobody else waits for it.
import { MOST_CONTACTS } from './contact-book'

/** Names and numbers are far shorter. */
const LONG = 1000

/** The numbers in a file, up to as many as a book holds. */
export async function readCards(file: ReadableStream<Uint8Array>): Promise<{ name: string; phone: string }[]> {
  const given: { name: string; phone: string }[] = []
  let name = ''
  let began = 0
  const read = (folded: string): void => {
    const [, field, value = ''] =
      /^(?:[\w-]+\.)?(BEGIN|FN|TEL)(?:;[^:]*)?:(?:tel:)?(.*)$/i.exec(
        folded.slice(0, LONG).replace(/\r?\n[ \t]?/g, ''),
      ) ?? []
    switch (field?.toUpperCase()) {
      case 'BEGIN':
        name = ''
        began = given.length
        break
      case 'FN':
        if (name || !value) break
        name = value.replace(/\\(.)/g, '$1').slice(0, 200)
        // Its numbers may stand before it.
        for (const one of given.slice(began)) one.name = name
        break
      case 'TEL':
        if (given.length < MOST_CONTACTS) given.push({ name, phone: value.slice(0, 60) })
    }
  }
  const letters = new TextDecoder()
  let rest = ''
  for await (const piece of file) {
    // A long line goes on in the next one, which then begins with a blank. Whether the last one does isn't known yet.
    const lines = (rest + letters.decode(piece, { stream: true })).split(/\r?\n(?![ \t]|$)/)
    const last = lines.pop()!
    lines.forEach(read)
    rest = last.length > 2 * LONG ? last.slice(0, LONG) + last.slice(-2) : last
  }
  read(rest)
  return given
}
