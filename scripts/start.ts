import { buildPage } from './build'

buildPage((process.env.OUT ||= 'dist'), 'production')
await import('../server/main')
