// Android's own question before an app may carry the phone's traffic.
import { lifeControls } from './app-life'

export function askConsent(agreed: () => void): void {
  const dialog = document.createElement('dialog')
  const title = Object.assign(document.createElement('p'), {
    textContent: 'درخواستِ اتصال: Vesk می‌خواهد یک اتصالِ VPN بسازد.',
  })
  const answer = (words: string, then?: () => void): HTMLButtonElement =>
    Object.assign(document.createElement('button'), {
      textContent: words,
      style: 'min-height: 44px; padding: 0 20px; font-weight: 700',
      onclick: () => {
        dialog.remove()
        then?.()
        lifeControls.resume()
      },
    })
  dialog.setAttribute('aria-label', 'درخواستِ اتصال')
  dialog.setAttribute(
    'style',
    'max-width: 300px; margin: auto; padding: 20px; border: 0; border-radius: 16px; background: #fff; color: #111',
  )
  dialog.append(title, answer('تأیید', agreed), answer('لغو'))
  document.body.append(dialog)
  dialog.showModal()
}
