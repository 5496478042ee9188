import { html } from '../../core/markup'
import { api } from '../../core/net/api'
import { mdLite } from '../../core/ui/md-lite'
import { admErr, admSheet, whyFailed } from '../kit'

/** What to switch on, in which order, on the day when the country's network is cut. */
export async function adminRunbookSheet(): Promise<void> {
  let text: string | undefined
  try {
    ;({ text } = await api<{ text?: string }>('/admin/runbook'))
  } catch (failure) {
    throw admErr(whyFailed(failure) || 'راهنما خوانده نشد')
  }
  admSheet({
    title: 'راهنمای روز قطعی',
    body: html`
      <section class="card adm-text">${mdLite(text)}</section>
    `,
    guard: false,
    reopen: adminRunbookSheet,
  })
}
