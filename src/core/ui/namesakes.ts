// Anybody can take a name and a picture, but no two people have the same username.
import { knownPeople } from '../known-people'
import { html, type Markup } from '../markup'
import { normSearch } from '../text'

export const withUsername = (name: string, username?: string): Markup => html`
  <bdi>
    ${name.replace(/\s+/g, ' ')}
    ${
      username &&
      html`
        ${' '}
        <bdi dir="ltr">@${username}</bdi>
      `
    }
  </bdi>
`

/** Letters that people take for other ones, and those. Greek capitals look different from the small ones; Persian letters side by side would count as a text without English. */
const OTHERS = 'Β\u06BEΕ\u06C1Ζ\u06D5Η\u06AAΜ\u06D2Ν\u0629ΥΧаеіјорсухѕԁһвкмнтαορνκιτυıӏוןǀ\u0671'
const MEANT = 'b\u0647e\u0647z\u0647h\u06A9m\u06CCn\u0647yxaeijopcyxsdhbkmhtaopvkituiiiiii'
const meant = (letter: string): string | undefined => MEANT[OTHERS.indexOf(letter)]

/** Digits and letters that one sees in each other's place, in any alphabet: a one, an alef, an "l" and a capital "I" are all a stroke. */
const SIGNS = '1l\u062740579'
const SEEN = 'iii\u0639o\u0647v\u0648'
const STROKES = /[|¦!∣│┃❘❙❚⎮⏐।׀]/g

/** The same for two names that people take for one. A username within the name is anybody's too. */
function looks(name: string): string {
  const signs = name.normalize('NFKD').replace(/@\w+|\s|\p{DI}/gu, '')
  const letters = signs.replace(/[^\p{L}\p{N}]|ـ/gu, '') || signs
  return normSearch(letters.replace(/./gu, one => meant(one) ?? meant(one.toLowerCase()) ?? one)).replace(
    /./gu,
    one => SEEN[SIGNS.indexOf(one)] ?? one,
  )
}

/** A stroke is a letter or an ornament. */
const readings = (name: string): string[] => [name, name.replace(STROKES, 'i')].map(looks)

/** Where the user knows somebody else of this name. */
export function namesakeNote(id: number | undefined, name: string): Markup | undefined {
  const seen = readings(name)
  const other = knownPeople().find(
    known => known.id !== id && readings(known.display_name).some(reading => seen.includes(reading)),
  )
  return (
    other &&
    html`
      <b class="namesake">
        یک نفرِ دیگر هم با همین نام می‌شناسی (${''}
        <bdi dir="ltr">@${other.username}</bdi>
        ${''}). این شخص او نیست.
      </b>
    `
  )
}
