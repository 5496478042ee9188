// Where people connect from: at home unless a trial says otherwise, because this machine sees only itself.
import { api, control, done } from '../ground/api'
import { bodyOf, oneOf } from '../ground/checks'

let net: 'ir' | 'abroad' = 'ir'

api.get('/pro/where', c => c.json({ net }))

control.post('/where', async c => {
  net = (await bodyOf(c, { net: oneOf('ir', 'abroad') })).net
  return done(c)
})
