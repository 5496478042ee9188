import { afterEach, expect, test, vi } from 'vitest'
import { $, $$ } from '../core/dom'
import { app } from '../core/app'
import { api } from '../core/net/api'
import { S } from '../core/state'
import type { SettingsForm } from './kit'
import { hasTool, openTool } from './kit'
import { play } from '../../tests/helpers/others'
import './content'
import './money'
import './system'
import './catalogue'

const forms: SettingsForm<unknown>[] = []
vi.mock('./kit/settings-sheet', async original => {
  const kit = await original<typeof import('./kit/settings-sheet')>()
  return {
    ...kit,
    settingsSheet: (tool: Parameters<typeof kit.settingsSheet>[0]) => {
      forms.push(tool)
      return kit.settingsSheet(tool)
    },
  }
})
vi.mock('../core/net/api', async original => ({ ...(await original<object>()), api: vi.fn() }))
afterEach(() => {
  for (const layer of $$('.sheet-overlay')) layer.remove()
})

const PRO =
  'pro_enabled pro_preview pro_media_on pro_calls_on pro_sale_on pro_abroad_exempt pro_gift_on pro_n_expiring pro_n_expired pro_n_gift pro_n_bought pro_n_media quota_free_mb quota_pro_mb call_rate_voice call_rate_video pro_remind_days net_gateway_ips'
const ANSWERS: Record<string, unknown> = {
  '/admin/pro': {
    settings: {
      ...Object.fromEntries(PRO.split(' ').map(key => [key, '1'])),
      pro_plans: '[{"days":30,"price":5000}]',
      pro_perks: 'یک\nدو',
    },
    stats: {},
  },
  '/admin/call-settings': { turn_gateway: 'gateway.example' },
  '/admin/store': {
    sections: [
      { key: 'regular', title: 'VIP', on: true },
      { key: 'national', title: 'ملی', on: false },
      { key: 'services', title: 'خدمات', on: true },
    ],
  },
  '/admin/tunnel/thrift': { panel_poll_tunnel_min: 30, tunnel_links_cache_h: 6 },
}
/** What one of them sends and doesn't compare could be undone by whoever has its form open. */
test.each([
  'adminMaintSheet',
  'adminOutageSheet',
  'adminProSheet',
  'adminTelegramSheet',
  'adminPaySheet',
  'adminRewardSheet',
  'adminCryptoSheet',
  'adminNotifSheet',
  'adminWinbackSheet',
  'adminTestSheet',
  'adminTermsSheet',
  'adminBannerSheet',
  'adminVersionSheet',
  'adminGatesSheet',
  'adminAppUiSheet',
  'adminHelpSheet',
  'adminStoreSheet',
] as const)(
  '%s: a form that nobody has touched holds what the server is taken to have, and may be left while it is saved',
  async tool => {
    play(app, { WALLPAPERS: { 'preset:doodlelav': '' }, THEMES: {} })
    S.appName = 'Vesk'
    vi.mocked(api).mockImplementation(async path => ANSWERS[path] ?? {})
    expect(hasTool(tool)).toBe(true)
    const data = await openTool(tool)
    const form = forms.at(-1)!
    const drawn = form.values(data)
    const stored = form.stored(data)
    expect(Object.fromEntries(Object.keys(drawn).map(key => [key, stored[key]]))).toEqual(drawn)
    $('.sheet-overlay')!.remove()
    await form.saved?.({}, drawn)
  },
)
