import { app } from '../../core/app'
import { faNum } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { S } from '../../core/state'
import { avatarHtml } from '../../core/ui/avatar'
import type { Member } from '../types'

const RANKS: readonly Member['member_role'][] = ['owner', 'admin', 'member']
const TAGS: Partial<Record<Member['member_role'], Markup>> = {
  owner: html`
    <span class="tag green">سازنده</span>
  `,
  admin: html`
    <span class="tag violet">ادمین</span>
  `,
}
const rank = ({ member_role }: Member): number => RANKS.indexOf(member_role)
const online = ({ id }: Member): boolean => S.onlineSet.has(id)

/** The owner, then admins, then everybody else; in each rank who is here now, then who was here last. */
export function sortedMembers(members: readonly Member[]): Member[] {
  return [...members].sort(
    (a, b) => rank(a) - rank(b) || Number(online(b)) - Number(online(a)) || (b.last_seen ?? 0) - (a.last_seen ?? 0),
  )
}

/** The own row leads somewhere only for managers. */
export function membersMarkup(members: readonly Member[], manager: boolean): Markup {
  const others = members.filter(member => member.id !== S.me?.id && online(member)).length
  return html`
    <div class="section-head">
      <h2>
        ${faNum(members.length)}
        عضو${
          others > 0 &&
          html`
            ${' '}·
            <span class="active">${faNum(others)} آنلاین</span>
          `
        }
      </h2>
    </div>
    <div class="rows pf-members">
      ${sortedMembers(members).map(member => {
        const { id, display_name, username, avatar, member_role } = member
        const own = id === S.me?.id
        const inside = html`
          ${avatarHtml({ title: display_name, avatar }, !own && online(member))}
          <span class="row-body">
            <span class="row-title one-line">
              <bdi>${display_name}</bdi>
              ${own && ' (شما)'}
            </span>
            <span class="row-line">
              ${
                own
                  ? html`
                      <span class="ltr">@${username}</span>
                    `
                  : app.userStatusText(member)
              }
            </span>
          </span>
          ${TAGS[member_role]}
        `
        return own && !manager
          ? html`
              <div class="row">${inside}</div>
            `
          : html`
              <button class="row" data-member="${id}">${inside}</button>
            `
      })}
    </div>
  `
}
