// Somebody's VPN services, each with its switch.
import { $ } from '../../core/dom'
import { fmtDate } from '../../core/format'
import { html, type Markup } from '../../core/markup'
import { api } from '../../core/net/api'
import type { Service } from '../../store/records'
import { admBack, admFlip, admOpen, admSwitch, admSwSet } from '../kit'
import { facts, serviceFacts } from './facts'
import type { AdminUserDetail } from './records'
import { adminServiceSheet } from './service-file'

const STATUS: Record<string, [label: string, tone: string] | undefined> = {
  active: ['فعال', 'good'],
  disabled: ['خاموش', 'bad'],
  expired: ['منقضی', 'warn'],
}

const chip = ({ status }: Service): Markup => {
  const [label, tone] = STATUS[status] ?? [status, 'warn']
  return html`
    <span class="tag ${tone}" data-status>${label}</span>
  `
}

function row(service: Service): Markup {
  const { id, email, expiry_at, status } = service
  return html`
    <div class="row adm-svc" data-svc="${id}">
      <button type="button" class="row-body" data-open>
        <span class="row-title">
          <span class="ltr one-line">${email}</span>
          ${chip(service)}
        </span>
        <span class="row-line">${facts([...serviceFacts(service), !!expiry_at && `تا ${fmtDate(expiry_at)}`])}</span>
      </button>
      ${
        (status === 'active' || status === 'disabled') &&
        admSwitch('', status === 'active', { label: 'روشن', compact: true })
      }
    </div>
  `
}

export function admUserSvcs({ services }: AdminUserDetail): Markup {
  return services.length
    ? html`
        <p class="adm-note">روی هر سرویس بزن تا مدیریتِ کاملش باز شود؛ کلید = روشن / خاموش.</p>
        <div class="rows">${services.map(row)}</div>
      `
    : html`
        <p class="adm-none">سرویسی ندارد — «سرویس جدید» را بزن</p>
      `
}

export function wireServices(pane: HTMLElement, { services }: AdminUserDetail): void {
  const list = $('.rows', pane)
  if (!list) return
  const idOf = (inside: EventTarget | null): number =>
    Number((inside as Element).closest<HTMLElement>('[data-svc]')?.dataset.svc)

  list.addEventListener('click', ({ target }) => {
    if ((target as Element).closest('[data-open]')) void admOpen(() => adminServiceSheet(idOf(target), admBack))
  })
  list.addEventListener('adm-change', event => {
    const knob = event.target as HTMLButtonElement
    const id = idOf(knob)
    const service = services.find(one => one.id === id)
    void admFlip(knob, (event as CustomEvent<{ on: boolean }>).detail.on, {
      save: on => api(`/admin/services/${id}/toggle`, { method: 'POST', body: { enable: on, was: service?.status } }),
      draw: on => {
        if (service) service.status = on ? 'active' : 'disabled'
        // The tab may have been drawn anew meanwhile.
        const place = $(`[data-svc="${id}"]`, pane)
        if (!place) return
        admSwSet($('.adm-sw', place), on)
        const [label, tone] = STATUS[on ? 'active' : 'disabled']!
        Object.assign($('[data-status]', place)!, { textContent: label, className: `tag ${tone}` })
      },
      said: on => `سرویسِ «${service?.email ?? `#${id}`}» ${on ? 'روشن' : 'خاموش'} شد`,
    })
  })
}
