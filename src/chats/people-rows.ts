import { html, type Markup, type Part } from '../core/markup'
import type { User } from '../core/state'
import { avatarHtml } from '../core/ui/avatar'

/** Somebody to choose, named by `name`; the row knows them by `data-user`. */
export function personRow(
  name: string,
  { id, username, avatar }: Pick<User, 'id' | 'username' | 'avatar'>,
  end?: Part,
  online?: boolean,
): Markup {
  return html`
    <button class="row" data-user="${id}">
      ${avatarHtml({ title: name, avatar }, online)}
      <span class="row-body">
        <bdi class="row-title one-line">${name}</bdi>
        <span class="row-line one-line"><span class="ltr">@${username}</span></span>
      </span>
      ${end}
    </button>
  `
}
