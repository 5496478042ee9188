// Anybody can take a name and a picture, but no two people have the same username.
import { knownPeople } from '../known-people'
import { html, type Markup } from '../markup'
import { normSearch } from '../text'

export const withUsername = (name: string, username?: string): Markup => html`
  <bdi>
    ${name}
    ${
      username &&
      html`
        ${' '}
        <bdi dir="ltr">@${username}</bdi>
      `
    }
  </bdi>
`

/** Letters of other scripts, and the Latin ones that they look like. */
const OTHERS = 'аеіјорсухѕԁһвкмнтαορνκιτυ'
const LATIN = 'aeijopcyxsdhbkmhtaopvkitu'

/** The same for two names that people take for one. */
const looks = (name: string): string =>
  normSearch(name.normalize('NFKD'))
    .replace(/[^\p{L}\p{N}]|ـ/gu, '')
    .replace(/[\u0370-\u052F]/g, letter => LATIN[OTHERS.indexOf(letter)] ?? letter) || name.trim()

/** Where the user knows somebody else of this name. */
export function namesakeNote(id: number | undefined, name: string): Markup | undefined {
  const other = knownPeople().find(known => known.id !== id && looks(known.display_name) === looks(name))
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
