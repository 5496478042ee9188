// What people read about their money and about how to pay.
import { signedIn } from '../accounts/accounts'
import { api } from '../ground/api'
import { coinRates, coinWallets } from './coins'
import { entriesOf } from './ledger'
import { amount, commaList, isOn, setting } from '../ground/settings'
import { topupsOf } from './topups'

/**
 * This cuts transactions only, and their newest come first. Top-ups go out in full.
 */
const MOST = 200

api.get('/wallet', c => {
  const { me } = signedIn(c)
  return c.json({ balance: me.wallet_balance, topups: topupsOf(me), transactions: entriesOf(me).slice(0, MOST) })
})

api.get('/reports', c => c.json({ transactions: entriesOf(signedIn(c).me).slice(0, MOST) }))

api.get('/pay/info', c => {
  // Called only for its check: the answer is the same for everybody who is signed in.
  signedIn(c)
  // Settings are kept as text, so the presets are turned into numbers here: 50000,100000 becomes a
  // list of two.
  return c.json({
    card: setting('payment_card'),
    card_name: setting('payment_card_name'),
    min_topup: amount('min_topup'),
    topup_presets: commaList('topup_presets').map(Number),
    crypto_wallets: coinWallets(),
    crypto_autodetect: isOn('crypto_autodetect'),
    ...coinRates(),
    signup_bonus: amount('signup_bonus'),
    referral_reward: amount('referral_reward'),
    referral_msg: setting('referral_msg'),
  })
})
