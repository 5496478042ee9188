import { fmtWallet } from '../format'
import { html, type Markup } from '../markup'
import { S } from '../state'
import { avatarHtml } from './avatar'

/** The head of every inner shop page. After a change of the balance `repaintWallet` writes it into `data-balance`. */
export function shopHeader(title: string): Markup {
  const { display_name = '', username = '', avatar = '' } = S.me ?? {}
  return html`
    <header class="shop-head">
      <span class="person">
        ${avatarHtml({ title: display_name, avatar })}
        <span class="person-words">
          <small class="one-line">خوش آمدید</small>
          <b class="one-line"><bdi>${display_name || username}</bdi></b>
        </span>
      </span>
      <h1>${title}</h1>
      <span class="balance">
        <small>موجودی کیف پول</small>
        <span data-balance>${fmtWallet()}</span>
      </span>
    </header>
  `
}
