// One service in a list: what it is, how much of it is left, and under it its live panel.
import { app } from '../../core/app'
import { $, $$ } from '../../core/dom'
import { faNum } from '../../core/format'
import { attributes, html, type Markup } from '../../core/markup'
import { busyButton } from '../../core/ui/busy'
import { I } from '../../core/ui/icons'
import { gbText } from '../home/gauges'
import { loadServiceLive } from './live-panel'
import { volumeText } from '../plans/prices'
import {
  daysLeft,
  gbOf,
  hasEnded,
  isAlive,
  liveDaysLeft,
  serviceName,
  type Service,
  type ServiceKind,
  type ServiceLive,
} from '../records'
import { usageOf } from './usage'

/** Half a circle, from the right over the top to the left. */
const ARC = 'M39 22A17 17 0 0 0 5 22'
const ARC_LENGTH = 53.4
const LOW = 0.12

function daysText(service: Service): string {
  if (service.status === 'refunded') return 'پولش به کیف‌پولت برگشت'
  if (!service.expiry_at) return 'بدون انقضا'
  return hasEnded(service) ? 'منقضی شده' : `${faNum(daysLeft(service))} روز مانده`
}

export function serviceCardHtml(service: Service): Markup {
  const { id, gb, service_type = 'regular' } = service
  const alive = isAlive(service)
  const refunded = service.status === 'refunded'
  // A service that is only switched off is switched on again in its panel. Offering a renewal would make its owner pay for that.
  const isOff = service.status === 'disabled' && !hasEnded(service)
  return html`
    <article class="service${!alive && ' is-over'}" data-service="${id}" data-kind="${service_type}">
      <div class="service-head">
        <svg class="service-ring" ${refunded && attributes` data-filled="1"`} viewBox="0 0 44 27" aria-hidden="true">
          <path d="${ARC}" />
          <path class="fill" d="${ARC}" stroke-dasharray="${ARC_LENGTH}" stroke-dashoffset="${ARC_LENGTH}" />
        </svg>
        <span class="row-body">
          <button class="row-title one-line" data-open aria-expanded="false"><bdi>${serviceName(service)}</bdi></button>
          <span class="row-line">
            ${
              service_type === 'national'
                ? 'نت ملی'
                : html`
                    <span class="ltr">VIP</span>
                  `
            }
            · ${volumeText(gb)} · ${daysText(service)}
          </span>
        </span>
        ${
          alive
            ? html`
                <i class="service-dot" role="img" aria-label="فعال"></i>
              `
            : isOff
              ? html`
                  <span class="tag">غیرفعال</span>
                `
              : !refunded &&
                html`
                  <button class="button soft small" data-renew>تمدید</button>
                `
        }
        ${I.chevron}
      </div>
      <div class="service-panel" hidden></div>
    </article>
  `
}

const cardOf = (id: number): HTMLElement | null => $(`.service[data-service="${id}"]`)

/** Wires the cards inside `root`, whichever page they stand on. */
export function wireServiceCards(root: HTMLElement): void {
  for (const card of $$('.service', root)) {
    const id = Number(card.dataset.service)
    const kind = card.dataset.kind as ServiceKind
    $('.service-head', card)!.onclick = ({ target }) => {
      const renew = (target as Element).closest<HTMLButtonElement>('[data-renew]')
      if (renew) return void busyButton(renew, '', () => app.renewSheet(id, kind))
      void loadServiceLive(id, kind)
      $('[data-open]', card)!.setAttribute('aria-expanded', String(!$('.service-panel', card)!.hidden))
    }
  }
  if (typeof IntersectionObserver !== 'function') return
  const seen = new IntersectionObserver(
    entries => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue
        seen.unobserve(target)
        void fillConfigRing(Number((target as HTMLElement).dataset.service))
      }
    },
    { threshold: 0.2 },
  )
  for (const card of $$('.service', root)) seen.observe(card)
}

/** Fills a card's gauge and says what is left; without live figures the card keeps the words of its plan. */
export async function fillConfigRing(id: number): Promise<void> {
  const card = cardOf(id)
  const ring = card && $<SVGElement>('.service-ring', card)
  if (!ring || ring.dataset.filled) return
  ring.dataset.filled = '1'
  const live = await usageOf(id)
  if (!live || !ring.isConnected) return
  const { totalGB: total, used } = live
  const part = total > 0 ? Math.min(1, Math.max(0, (total - used) / total)) : 1
  $('.fill', ring)!.setAttribute('stroke-dashoffset', (ARC_LENGTH * (1 - part)).toFixed(1))
  ring.classList.toggle('is-low', total > 0 && part <= LOW)
  $('.row-line', card)!.textContent = leftText(live)
}

export function leftText(live: ServiceLive): string {
  const volume = live.totalGB > 0 ? Math.max(0, gbOf(live.totalGB - live.used)) : null
  const days = liveDaysLeft(live)
  const volumeWords = volume === null ? 'حجم نامحدود' : volume > 0 ? `${gbText(volume)} گیگ` : 'حجم تمام شد'
  const dayWords = days === null ? 'بدون انقضا' : days > 0 ? `${faNum(days)} روز` : 'زمان تمام شد'
  return volume && days ? `${volumeWords} و ${dayWords} مانده` : `${volumeWords} · ${dayWords}`
}
