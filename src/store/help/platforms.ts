/** Where VPN apps run, in the order in which the shop lists them. */
export const PLATFORMS = { android: 'اندروید', ios: 'آیفون (iOS)', windows: 'ویندوز', mac: 'مک' } as const
