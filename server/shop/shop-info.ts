// What the shop tells everybody: notices, terms, questions and where to get the apps. All of it comes from the settings.
import { api } from '../ground/api'
import { declareSettings, json, lines, setting } from '../ground/settings'

declareSettings({
  banner_text: '',
  banner_kind: 'info',
  terms_text: '',
  faq_json: '[]',
  guide_steps: '[]',
  shop_notes: '[]',
  app_links: '{}',
  tutorials: '{}',
  app_icons: '{}',
  app_android: '',
  app_ios: '',
  app_windows: '',
  app_mac: '',
})

api.get('/shop/info', c =>
  c.json({
    banner: setting('banner_text') ? { text: setting('banner_text'), kind: setting('banner_kind') } : undefined,
    terms: setting('terms_text'),
    faq: json('faq_json', []),
    guide_steps: json('guide_steps', []),
    notes: json('shop_notes', []),
    reseller_perks: lines('reseller_perks'),
    app_links: json('app_links', {}),
    tutorials: json('tutorials', {}),
    app_icons: json('app_icons', {}),
    apps: {
      android: setting('app_android'),
      ios: setting('app_ios'),
      windows: setting('app_windows'),
      mac: setting('app_mac'),
    },
  }),
)
