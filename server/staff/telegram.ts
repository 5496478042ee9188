// Stands in for the bot that writes to the staff: what it would send is kept for trials. Its token is never given out.
import { admin } from '../accounts/accounts'
import { api, control, done, Refusal } from '../ground/api'
import { change, declareSettings, isOn, setting } from '../ground/settings'
import { note } from './log'
import { isSwitch, isText, onSetting, staffSettings } from './settings'

declareSettings({ tg_bot_token: '', tg_admin_chat: '', tg_daily_backup: '0', tg_proxy: '' })
staffSettings({
  tg_bot_token: text => !/^\d{3,20}:[\w-]{3,200}$/.test(text) && 'این توکنِ ربات نیست',
  tg_admin_chat: text => !/^(-?\d{1,20}|@\w{3,39})?$/.test(text) && 'شناسهٔ چت درست نیست',
  tg_daily_backup: isSwitch,
  tg_proxy: isText(200),
})

// Nobody writes to Telegram from here, so what the token was isn't kept.
onSetting.tg_bot_token = () => change({ tg_bot_token: 'set' })

const AUTO = ['http://127.0.0.1:8118', 'socks5://127.0.0.1:10808']
const sent: string[] = []

api.get('/admin/tg', c => {
  admin(c)
  return c.json({
    token_set: !!setting('tg_bot_token'),
    chat: setting('tg_admin_chat'),
    daily_backup: isOn('tg_daily_backup'),
    proxy: setting('tg_proxy'),
    auto: AUTO,
    route: setting('tg_proxy') || AUTO[0],
  })
})
api.get('/admin/tg/diag', c => {
  admin(c)
  return c.json({
    routes: [
      { route: 'direct', ok: false, error: 'ETIMEDOUT' },
      ...AUTO.map((route, at) => (at ? { route, ok: false, error: 'ECONNREFUSED' } : { route, ok: true, ms: 420 })),
    ],
  })
})
for (const what of ['test', 'backup']) {
  api.post(`/admin/tg/${what}`, c => {
    admin(c)
    if (!setting('tg_bot_token') || !setting('tg_admin_chat'))
      throw new Refusal('اول توکنِ ربات و شناسهٔ چت را بگذار', 409)
    sent.push(what)
    if (what === 'backup') note(c, 'admin.backup', { target: 'telegram' })
    return done(c)
  })
}
control.get('/tg', c => c.json({ sent }))
