// Fills the shop of the demo world: shelves, and people whose services are new, nearly used up, ending or over.
import { byUsername, type Account } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { addDiscount } from '../shop/discounts'
import { landscape, type Scene } from './drawn-files'
import { fillCards } from './world-cards'
import { storeFile } from '../ground/files'
import { enter, sortEntries } from '../shop/ledger'
import { clientOf } from '../shop/panel'
import { addPlan, allPlans, plansFor, type StoredPlan } from '../shop/plans'
import { codeOf } from '../shop/rewards'
import { recordSale } from '../shop/sales'
import { addService, servicesOf, setEnd } from '../shop/services'
import { change } from '../ground/settings'
import { addTicket, say } from '../shop/tickets'
import { addTopup } from '../shop/topups'
import { alertStaff, seeAlerts } from '../staff/alerts'

/**
 * Stocks the demo shop and gives its people a past of top-ups, purchases, services and support.
 * `fillStore` does nothing if plans exist already. Otherwise it puts up the plans first, because
 * purchases find them by title, then the cards, and then replays each person's purchases in `live`
 * and `buy`. Those write back-dated entries person by person, so the ledger is sorted once they
 * are done. Open requests, alerts and a ticket come last.
 */
const DAY = 86_400

function fillShelves(): void {
  // The last cell of a row is optional and spread last, for whatever goes beyond title, size, days
  // and price.
  const shelf = (
    service_type: 'regular' | 'national',
    rows: [title: string, gb: number, days: number, price: number, more?: Partial<StoredPlan>][],
  ): void => {
    for (const [title, gb, days, price, more] of rows) addPlan({ title, service_type, gb, days, price, ...more })
  }
  // Titles serve as keys: `BOUGHT` names plans by them, and both `live` and `buy` search by exact
  // match. A title changed here and not there stops the filling with an error.
  shelf('regular', [
    ['۵ گیگ', 5, 7, 25_000, { description: 'برای یک سفرِ کوتاه یا امتحانِ سرعت' }],
    ['۲۰ گیگ', 20, 30, 79_000, { description: 'برای پیام، تماس و شبکه‌های اجتماعی', icon: '⭐' }],
    ['۵۰ گیگ', 50, 30, 149_000, { description: 'برای ویدیو و کارِ هر روزه', icon: '🚀' }],
    ['۱۰۰ گیگ', 100, 90, 329_000, { description: 'یک بار بخر، یک فصل وصل باش' }],
    [
      'نامحدود',
      0,
      30,
      390_000,
      { description: 'بدونِ شمردنِ گیگ‌ها', tag: 'پیشنهاد ویژه', tag_color: 'gold', icon: '✨' },
    ],
    ['۲۰۰ گیگ', 200, 30, 420_000, { audience: 'reseller', tag: '-' }],
  ])
  shelf('national', [
    ['۲۰ گیگ ملی', 20, 30, 39_000, { description: 'سایت‌ها و برنامه‌های داخلی، پایدار و کم‌تاخیر', icon: '🏠' }],
    ['۶۰ گیگ ملی', 60, 30, 89_000],
  ])
  // The banner text further down repeats this code and its 20 percent in words, so they have to
  // change together.
  addDiscount({ code: 'BAHAR20', kind: 'percent', value: 20 })
  addDiscount({ code: 'AVAL10', kind: 'fixed', value: 10_000, per_user_once: true })
  // Ran out ten days before filling, so there is an expired code to try.
  addDiscount({ code: 'YALDA', kind: 'percent', value: 30, expires_at: seconds() - 10 * DAY })
  // Settings are passed as text: numbers and switches as digits, lists as JSON.
  change({
    payment_card: '6037000000000000',
    payment_card_name: 'نیلوفر رضایی',
    topup_presets: '50000,100000,200000,500000',
    receipt_autoapprove: '1',
    receipt_autoapprove_min: '2',
    usd_toman: '98000',
    // No wallet program takes these for real addresses.
    crypto_wallets: JSON.stringify([
      { cur: 'USDT', net: 'BEP20', address: '0xEXAMPLE0only0for0trials0never0send0real0', enabled: 1 },
      { cur: 'BNB', net: 'BEP20', address: '0xEXAMPLE0only0for0trials0never0send0real0', enabled: 1 },
      { cur: 'TON', net: 'TON', address: 'UQ-EXAMPLE-only-for-trials-never-send-real-coins', enabled: 1 },
    ]),
    test_enabled: '1',
    test_mb: '200',
    test_hours: '24',
    referral_reward: '20000',
    pro_enabled: '1',
    pro_media_on: '1',
    pro_perks: 'نشانِ پرو کنارِ اسمت\nصفِ جدا در پشتیبانی',
    pro_plans: JSON.stringify([
      { days: 30, price: 99_000 },
      { days: 90, price: 249_000, label: 'فصلی', tag: 'به‌صرفه' },
      { days: 365, price: 890_000, label: 'یک‌ساله' },
    ]),
    // No real addresses: nothing is downloaded from here.
    app_links: JSON.stringify(
      Object.fromEntries(
        Object.entries({
          android: ['v2rayNG', 'NekoBox', 'Hiddify'],
          ios: ['Streisand', 'V2Box', 'FoXray'],
          windows: ['v2rayN', 'Hiddify'],
          mac: ['V2Box'],
        }).map(([platform, names]) => [
          platform,
          names.map(name => ({ name, url: `https://apps.example/${name.toLowerCase()}` })),
        ]),
      ),
    ),
    banner_text: 'با کدِ BAHAR20 همهٔ پلن‌ها ۲۰٪ ارزان‌تر',
    banner_kind: 'promo',
  })
}

/** `ago` counts days; `used` is a percentage. */
interface Bought {
  ago: number
  /**
   * The title exactly as it stands on the shelf.
   */
  plan: string
  note: string
  used: number
}

/** Oldest first. */
const BOUGHT: Record<string, Bought[]> = {
  sara: [
    { ago: 52, plan: '۵ گیگ', note: 'sara_safar', used: 70 },
    { ago: 28, plan: '۲۰ گیگ ملی', note: 'khaneh', used: 45 },
    { ago: 19, plan: '۲۰ گیگ', note: 'sara_laptop', used: 94 },
    { ago: 4, plan: '۵۰ گیگ', note: 'sara_phone', used: 12 },
  ],
  reza: [{ ago: 16, plan: '۲۰ گیگ', note: 'reza_phone', used: 100 }],
  alex: [{ ago: 40, plan: '۲۰ گیگ', note: 'alex', used: 60 }],
  reseller: [
    { ago: 35, plan: '۲۰ گیگ', note: 'moshtari_1', used: 80 },
    { ago: 12, plan: '۵۰ گیگ', note: 'moshtari_2', used: 55 },
    { ago: 9, plan: '۲۰ گیگ', note: 'moshtari_3', used: 91 },
    { ago: 2, plan: '۶۰ گیگ ملی', note: 'moshtari_4', used: 3 },
  ],
  admin: [{ ago: 3, plan: 'نامحدود', note: 'niloofar', used: 0 }],
}

/**
 * Replays one purchase at its own time: ledger entry, service, sale record, and then how much was
 * used and when it ends. The price comes from the plan, so the ledger, the service and the sale
 * agree.
 */
function buy(owner: Account, { ago, plan: title, note, used }: Bought): void {
  const { id: plan_id, service_type, gb, days, price } = plansFor(owner).find(plan => plan.title === title)!
  const at = seconds() - ago * DAY
  enter(owner, 'purchase', -price, title, at)
  const service = addService(owner, { service_type, gb, days, price }, { note })
  // `addService` is given no time, so the date is set back afterwards.
  service.created_at = at
  recordSale({ user_id: owner.id, service_id: service.id, how: 'new', title, plan_id, price }, at)
  const client = clientOf(service.id)!
  // A share of the service's own limit, whatever its unit: 94 percent of 20 GB is 18.8 GB.
  client.used = (client.limit * used) / 100
  // Counted from the purchase, not from today. A 30-day plan bought 19 days ago has 11 days left,
  // while a 7-day plan bought 52 days ago ended 45 days ago.
  setEnd(service, at + days * DAY)
}

/** People already own what is in their wallet: what they bought was paid from an earlier top-up. */
function live(username: string, bought: Bought[]): void {
  const owner = byUsername(username)!
  // For `sara` this is 25,000 + 39,000 + 79,000 + 149,000 = 292,000. With 50,000 in her wallet the
  // top-up becomes 342,000, and after the purchases the entries sum to 50,000 again.
  const spent = bought.reduce((sum, { plan }) => sum + plansFor(owner).find(one => one.title === plan)!.price, 0)
  const amount = owner.wallet_balance + spent
  // One day before the first purchase, which is why the list has to be oldest first and can't be
  // empty. Approval follows 600 seconds later, still ahead of the first purchase.
  const at = seconds() - (bought[0]!.ago + 1) * DAY
  // The old balance is already part of `amount`, so it is cleared before the top-up is entered.
  owner.wallet_balance = 0
  addTopup(owner, {
    amount,
    method: 'card',
    status: 'approved',
    created_at: at,
    reviewed_at: at + 600,
    reviewer_label: 'نیلوفر رضایی',
  })
  enter(owner, 'topup', amount, '', at + 600)
  for (const one of bought) buy(owner, one)
}

export async function fillStore(): Promise<void> {
  if (allPlans().length) return
  fillShelves()
  // Comes before `live`, which reads the wallets. The card orders' entries sum to zero, so they
  // don't distort what it finds.
  fillCards(byUsername('sara')!, byUsername('reza')!)
  for (const [username, bought] of Object.entries(BOUGHT)) live(username, bought)
  sortEntries()
  const [sara, reza, mina] = ['sara', 'reza', 'mina'].map(username => byUsername(username)!)
  mina!.referral = codeOf(sara!)
  const receiptOf = async ({ id }: Account, scene: Scene): Promise<string> =>
    (await storeFile(id, new File([new Uint8Array(landscape(scene, 240, 320))], 'receipt.png'))).file_path
  // Neither this rejected top-up nor the waiting ones below get a ledger entry, so none of them
  // counts as money received.
  addTopup(sara!, {
    amount: 100_000,
    method: 'card',
    receipt_path: await receiptOf(sara!, 'dusk'),
    status: 'rejected',
    created_at: seconds() - 6 * DAY,
    reviewed_at: seconds() - 6 * DAY + 900,
  })
  // No status is given here or in the next two, unlike the rejected one above.
  addTopup(mina!, { amount: 100_000, method: 'card', created_at: seconds() - 1800 })
  addTopup(reza!, {
    amount: 200_000,
    method: 'card',
    created_at: seconds(),
    receipt_path: await receiptOf(reza!, 'noon'),
    receipt_text: '۸۳۲۱۴۴',
  })
  const reseller = byUsername('reseller')!
  // The made-up transaction id has the usual form, 64 hexadecimal digits after the prefix.
  addTopup(reseller, {
    amount: 1_500_000,
    method: 'crypto',
    crypto_cur: 'USDT',
    txid: `0x${'5eed'.repeat(16)}`,
    created_at: seconds() - 3 * 3600,
  })
  // What was sold long ago has been looked at.
  seeAlerts(seconds() - 3 * DAY)
  // Raised after older alerts were marked as seen, and dated like the request it belongs to. The
  // amount is repeated by hand and has to match that request.
  alertStaff('درخواست شارژ', '۱٬۵۰۰٬۰۰۰ تومان با رمزارز', reseller.id, seconds() - 3 * 3600)
  alertStaff('درخواست شارژ', '۲۰۰٬۰۰۰ تومان', reza!.id)
  // Relies on `live` having given `alex` a service; it is the one he has, and it ended ten days
  // ago.
  servicesOf(byUsername('alex')!)[0]!.from_test = true
  const ticket = addTicket(
    sara!,
    'بعد از آپدیت وصل نمی‌شوم',
    'سلام. از دیروز که برنامه آپدیت شد روی همراه اول وصل نمی‌شوم، ولی با وای‌فای خانه درست است.',
  )
  say(ticket, byUsername('admin')!, {
    body: 'سلام سارا جان. مشکل از مسیرِ همراه اول بود و همین الان درستش کردیم. لطفاً یک بار قطع و وصل کن.',
    images: [],
  })
}
