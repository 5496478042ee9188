import type { Destination } from '../core/pure/destinations'

const SECTIONS = ['home', 'store', 'wallet', 'support', 'myconfigs']

export default [
  { message: 'openSection', address: 'section', of: ({ go }) => SECTIONS.find(section => section === go) },
] satisfies Destination[]
