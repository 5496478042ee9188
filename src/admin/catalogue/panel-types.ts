// The kinds of VPN panel that the server can drive.

export interface PanelType {
  value: string
  label: string
  short: string
  /** How the server signs in. */
  auth: 'either' | 'userpass' | 'token'
  /** The example in the token's box. */
  token?: string
  hint?: string
}

/** Used until the server has named the types that it knows. */
export let _panelTypes: readonly PanelType[] = [
  { value: '3x-ui', label: 'سه‌ایکس / 3x-ui', short: 'سه‌ایکس', auth: 'either' },
  { value: 'pasargad', label: 'پاسارگارد (PasarGuard)', short: 'پاسارگارد', auth: 'userpass' },
  { value: 'marzban', label: 'مرزبان (Marzban)', short: 'مرزبان', auth: 'userpass' },
  { value: 'hiddify', label: 'هیدیفای (Hiddify)', short: 'هیدیفای', auth: 'token', token: 'UUIDِ ادمین' },
]
export function takePanelTypes(types?: readonly PanelType[]): void {
  if (types?.length) _panelTypes = types
}

const USUAL = '3x-ui'
export function panelTypeOf(value?: string): PanelType {
  return _panelTypes.find(type => type.value === (value || USUAL)) ?? _panelTypes[0]!
}
export function panelTypeName(value?: string): string {
  return _panelTypes.find(type => type.value === (value || USUAL))?.short ?? (value || 'سه‌ایکس')
}
