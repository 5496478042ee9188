// Where people connect from: at home unless a trial says otherwise, because this machine sees only itself.
import { api, control, done } from '../ground/api'
import { bodyOf, oneOf } from '../ground/checks'

let here: 'ir' | 'abroad' = 'ir'
export const net = (): typeof here => here

api.get('/pro/where', c => c.json({ net: here }))

control.post('/where', async c => {
  here = (await bodyOf(c, { net: oneOf('ir', 'abroad') })).net
  return done(c)
})
