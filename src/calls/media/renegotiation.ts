// A camera that opens while the call runs needs a slot on the link, and an offer for it.
import { inTurn } from './links'
import { isCurrent } from './peers'
import { join, steps, type CallPeer } from '../call'

declare module '../call' {
  interface CallPeer {
    /** Offers left for it: somebody who refuses pictures isn't asked for ever. */
    renego?: number
  }
}
const OFFERS = 3

function renegotiate(peer: CallPeer): void {
  peer.renego = OFFERS
  inTurn(peer, () => renegoNow(peer))
}

/** Offers the camera's slot. It is called again after every exchange, until the other side has taken it or no offers are left. */
async function renegoNow(peer: CallPeer): Promise<void> {
  const { pc } = peer
  if (!peer.renego || !pc || !isCurrent(peer) || pc.signalingState !== 'stable' || peer.makingOffer) return
  const due = pc
    .getTransceivers()
    .some(
      ({ currentDirection, sender }) =>
        sender.track && currentDirection !== 'stopped' && !currentDirection?.includes('send'),
    )
  peer.renego = due ? peer.renego - 1 : 0
  if (due) await steps.sendOffer(peer)
}

join({ renegotiate, renegoNow })
