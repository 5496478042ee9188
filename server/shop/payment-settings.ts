// What staff set about paying: the card, the dollar, the addresses for coins, and gifts of money.
import { shopState } from '../staff/overview'
import { isJson, isNumber, isOneOf, isSwitch, isText, staffSettings, type SettingCheck } from '../staff/settings'
import { COINS, coinRates, type CoinWallet } from './coins'
import { MOST } from './topups'

const isSums: SettingCheck = text => !/^(?:[1-9]\d{0,14}(?:,[1-9]\d{0,14}){0,7})?$/.test(text) && 'حداکثر ۸ مبلغ'

const isCoinWallets: SettingCheck = text => {
  const wrong = isJson(2000)(text)
  if (wrong) return wrong
  const wallets = JSON.parse(text) as CoinWallet[]
  const right =
    Array.isArray(wallets) &&
    wallets.every(
      wallet => COINS.includes(wallet?.cur) && typeof wallet.net === 'string' && /^\S{1,200}$/.test(wallet.address),
    )
  return !right && 'آدرسِ رمزارز نادرست است'
}

staffSettings({
  payment_card: text => !/^(?:\d{16})?$/.test(text) && 'شمارهٔ کارت باید ۱۶ رقم باشد',
  payment_card_name: isText(80),
  min_topup: isNumber(1000, MOST),
  topup_presets: isSums,
  usd_toman: isNumber(0, MOST),
  usd_rate_mode: isOneOf('manual', 'auto'),
  crypto_autodetect: isSwitch,
  crypto_wallets: isCoinWallets,
  bscscan_key: isText(200),
  signup_bonus: isNumber(0, MOST),
  referral_reward: isNumber(0, MOST),
  referral_msg: isText(2000),
})

shopState.usd_rate = () => coinRates().usd_toman
