// The demo world's service cards, one of every kind, and orders in every state.
import type { CardField, StoredCard } from '../../src/goods/types'
import type { Account } from '../accounts/accounts'
import { seconds } from '../ground/clock'
import { putCard, setStock } from '../shop/cards'
import { addCodes, readyCodes, sellCodes } from '../shop/cards-codes'
import { addOrder, watchQuote, type NewOrder, type StoredOrder } from '../shop/cards-orders'
import { enter } from '../shop/ledger'

/**
 * Puts the demo shop's service cards on sale and gives two accounts a history of orders. The cards
 * go in first, then stock and codes, which name a card and one of its options by id, and last the
 * orders, which do the same. Times are counted back from now, so the history looks equally fresh
 * whenever it is filled. Paid orders also write ledger entries that cancel each other out, so this
 * history adds nothing to a wallet and takes nothing from it.
 */
const DAY = 86_400
/**
 * Shared by the cards that are activated on the buyer's own account. An order keeps the label and
 * the value, not this id, so the music order further down repeats the label by hand.
 */
const email: CardField = {
  id: 'fmail',
  label: 'ایمیل',
  type: 'email',
  required: true,
  help: 'همان ایمیلی که با آن واردِ حسابت می‌شوی',
}
/**
 * A code can be tied to one of these choices: the code added for `o5` names its region with the
 * same spelling as here.
 */
const region: CardField = {
  id: 'fplace',
  label: 'ریجنِ حساب',
  type: 'select',
  required: true,
  choices: ['آمریکا', 'ترکیه', 'امارات'],
}

/**
 * Just id, title, kind and options are required; the rest may be left out. Option ids are unique
 * within one card and not across them: `omonth` is on both `assistant` and `films`, `oyear` on
 * both `music` and `languages`. That is why stock, codes and orders name the card and the option
 * together. They do so with plain strings, so an id changed here must be changed in `fillCards` as
 * well.
 */
const CARDS: (Pick<StoredCard, 'id' | 'title' | 'kind' | 'options'> & Partial<StoredCard>)[] = [
  {
    id: 'assistant',
    title: 'دستیارِ هوش مصنوعی',
    desc: 'اکانتِ اختصاصی، یک‌ماهه',
    icon: '✨',
    tone: 'violet',
    tag: 'پرفروش',
    tag_color: 'violet',
    category: 'اشتراک',
    kind: 'account',
    mode: 'both',
    note: 'حداکثر تا سه ساعت',
    guide: 'با ایمیل و رمزی که تحویل گرفتی وارد شو و رمز را عوض نکن.',
    fields: [],
    options: [
      { id: 'omonth', title: 'یک‌ماهه', toman: 290_000 },
      { id: 'oseason', title: 'سه‌ماهه', sub: 'هر ماه ارزان‌تر', badge: 'پیشنهادِ ما', toman: 790_000 },
    ],
  },
  {
    id: 'music',
    title: 'موسیقیِ بدونِ تبلیغ',
    desc: 'روی حسابِ خودت فعال می‌شود',
    icon: '🎵',
    tone: 'green',
    category: 'اشتراک',
    kind: 'activate',
    mode: 'both',
    note: 'معمولاً همان روز',
    guide: 'از برنامه خارج شو و دوباره وارد شو تا اشتراکت دیده شود.',
    rate: 61_234,
    fee_usd: 0.5,
    fields: [email],
    options: [{ id: 'oyear', title: 'یک‌ساله', usd: 9.99, qmin: 1, qmax: 5 }],
  },
  {
    id: 'films',
    title: 'فیلم و سریال، کیفیتِ 4K',
    desc: 'پروفایلِ جدا با رمز',
    icon: '🎬',
    tone: 'pink',
    category: 'اشتراک',
    kind: 'account',
    mode: 'buy',
    fields: [],
    options: [{ id: 'omonth', title: 'یک‌ماهه', toman: 265_000 }],
  },
  {
    id: 'languages',
    title: 'آموزشِ زبان',
    desc: 'سالانه',
    icon: '📚',
    tone: 'blue',
    category: 'اشتراک',
    kind: 'activate',
    mode: 'buy',
    fields: [email],
    options: [{ id: 'oyear', title: 'یک‌ساله', toman: 480_000 }],
  },
  {
    id: 'appcard',
    title: 'گیفت‌کارتِ فروشگاهِ برنامه',
    desc: 'آمریکا، ترکیه، امارات',
    icon: '🎁',
    tone: 'orange',
    tag: '۵٪ ارزان‌تر',
    tag_color: 'orange',
    category: 'گیفت‌کارت',
    kind: 'code',
    mode: 'both',
    note: 'معمولاً همان لحظه، حداکثر تا یک ساعت',
    guide: 'در برنامهٔ فروشگاه روی عکسِ حسابت بزن، «Redeem» را انتخاب کن و کد را همان‌طور که هست وارد کن.',
    long: 'کد را در بخشِ Redeem وارد کن تا اعتبارش به حسابت اضافه شود. ریجنِ کارت باید با ریجنِ حسابت یکی باشد؛ اگر مطمئن نیستی، قبل از خرید از ما بپرس. کدِ استفاده‌شده پس گرفته نمی‌شود، ولی اگر کدی کار نکند همان روز عوضش می‌کنیم.',
    fields: [region, { id: 'fnote', label: 'توضیح', type: 'textarea', required: false }],
    options: [
      { id: 'o2', title: '۲ دلاری', usd: 2, qmin: 1, qmax: 3 },
      { id: 'o5', title: '۵ دلاری', sub: 'برای بیشترِ اشتراک‌ها کافی است', usd: 5 },
      { id: 'o10', title: '۱۰ دلاری', usd: 10, empty: 'soldout' },
    ],
  },
  {
    id: 'gamecard',
    title: 'گیفت‌کارتِ بازی',
    desc: 'کدِ دیجیتال',
    icon: '🎮',
    tone: 'violet',
    category: 'گیفت‌کارت',
    kind: 'code',
    mode: 'buy',
    guide: 'کد را در فروشگاهِ بازی وارد کن.',
    fields: [],
    options: [
      { id: 'osmall', title: 'کوچک', toman: 95_000 },
      { id: 'obig', title: 'بزرگ', toman: 210_000 },
    ],
  },
  {
    id: 'number',
    title: 'شمارهٔ بین‌المللی',
    desc: 'برای گرفتنِ کدِ تأیید',
    icon: '📱',
    tone: 'blue',
    category: 'حساب و شماره',
    kind: 'service',
    mode: 'chat',
    options: [],
  },
  {
    id: 'abroad',
    title: 'خرید از سایت‌های خارجی',
    desc: 'لینکش را بفرست، قیمت می‌دهیم',
    icon: '🌐',
    tone: 'green',
    category: 'حساب و شماره',
    kind: 'quote',
    mode: 'quote',
    fields: [
      { id: 'flink', label: 'لینک', type: 'url', required: true },
      { id: 'fcount', label: 'تعداد', type: 'number', required: false },
    ],
    options: [{ id: 'quote', title: 'درخواست قیمت', sub: 'بعد از بررسی، قیمت را همین‌جا اعلام می‌کنیم' }],
  },
]

/**
 * Makes fields, quantity and price optional, because `order` fills them in with an empty list, 1
 * and 0.
 */
type Past = Omit<NewOrder, 'fields' | 'qty' | 'price'> & Partial<NewOrder>
const link = [{ label: 'لینک', value: 'https://books.example/item/88213' }]

/** The one waits for prices and has one to pay; the other has bought. */
export function fillCards(asks: Account, buys: Account): void {
  // The card is spread last, so its own values win: `number` stays in mode `chat`, and `buy` is
  // just the fallback.
  for (const card of CARDS) putCard({ on: true, mode: 'buy', ...card })
  // Two different shelves to look at: `films` has three left, while `languages` has none.
  setStock('films', 'omonth', 3)
  setStock('languages', 'oyear', 0)
  // One of these three is sold further down, which leaves two ready.
  addCodes('gamecard', 'osmall', ['TRIAL-GAME-0001', 'TRIAL-GAME-0002', 'TRIAL-GAME-0003'])
  addCodes('appcard', 'o2', [
    'TRIAL-XK4D-9QTM-77PL',
    'TRIAL-M3RC-VV08-KD5N',
    'TRIAL-QH61-A2VW-09ZB',
    'TRIAL-77HD-LM2K-P0QX',
  ])
  addCodes('appcard', 'o5', ['TRIAL-US55-0001-AAAA'], 'آمریکا')

  // Takes parts of a day and negative numbers too: 0.05 is 4,320 seconds ago, and -1.9 lies almost
  // two days ahead. Rounding keeps the times in whole seconds.
  const ago = (days: number): number => Math.round(seconds() - days * DAY)
  // Price is taken out of the rest because it is needed twice, for the ledger and for the order
  // itself.
  const order = (owner: Account, { price = 0, ...given }: Past): StoredOrder => {
    const { status, paid_at } = given
    // A gift of the same amount pays for the order, so the two entries sum to zero. For 265,000
    // that is +265,000 and -265,000. Without the gift, the purchase would eat into the demo
    // balance that `live` in the shop filler reads afterwards.
    if (paid_at) {
      enter(owner, 'adjust', price, 'هدیهٔ آشنایی', paid_at)
      enter(owner, 'purchase', -price, 'خدمات', paid_at)
      // The money comes back a day after payment, and the gift is then taken back too, so the four
      // entries still sum to zero. A canceled order that was never paid, such as the quote below,
      // does not get here and leaves no entries.
      if (status === 'rejected' || status === 'canceled') {
        enter(owner, 'refund', price, 'خدمات', paid_at + DAY)
        enter(owner, 'adjust', -price, 'هدیهٔ آشنایی', paid_at + DAY)
      }
    }
    // What the caller gives replaces the default quantity and fields. Price can't be replaced this
    // way, since it is no longer in `given`.
    const made = addOrder(owner, { qty: 1, price, fields: [], ...given })
    watchQuote(made)
    return made
  }
  // The five quote requests differ in status, times and price; card, option and link are the same.
  const abroad = { item_id: 'abroad', option_id: 'quote', fields: link }
  // Times have to follow the life of a quote: asked 21 days ago, priced a day later, and run out
  // three days after that.
  order(asks, {
    ...abroad,
    status: 'expired',
    price: 410_000,
    created_at: ago(21),
    quoted_at: ago(20),
    expires_at: ago(17),
  })
  order(asks, { ...abroad, status: 'declined', created_at: ago(12), reason: 'این فروشگاه به ایران نمی‌فرستد.' })
  order(asks, { ...abroad, status: 'canceled', created_at: ago(9) })
  // The end lies 1.9 days ahead, so this price can still be accepted for nearly two days after
  // filling.
  order(asks, {
    ...abroad,
    status: 'quoted',
    price: 240_000,
    created_at: ago(2),
    quoted_at: ago(1),
    expires_at: ago(-1.9),
    quote_note: 'شاملِ پستِ بین‌المللی تا تهران. حدودِ سه هفته طول می‌کشد.',
  })
  order(asks, { ...abroad, status: 'quote_wait', created_at: ago(0.2) })

  // Paid and then turned down, so this order also gets the refund entries, dated 26 days ago.
  order(buys, {
    item_id: 'films',
    option_id: 'omonth',
    status: 'rejected',
    price: 265_000,
    created_at: ago(27),
    paid_at: ago(27),
    reason: 'پروفایلِ خالی نداشتیم.',
  })
  order(buys, {
    item_id: 'films',
    option_id: 'omonth',
    status: 'canceled',
    price: 265_000,
    created_at: ago(19),
    paid_at: ago(19),
  })
  // Done 0.1 day after payment, which is 2.4 hours and fits the three hours promised in the card's
  // note. The two messages come after the delivery.
  order(buys, {
    item_id: 'assistant',
    option_id: 'omonth',
    status: 'done',
    price: 290_000,
    created_at: ago(8),
    paid_at: ago(8),
    progress_at: ago(8),
    done_at: ago(7.9),
    delivery: 'ایمیل: reza.trial@example.com\nرمز: only-for-trials\nhttps://assistant.example/login',
    notes: [
      { admin: false, text: 'روی دو گوشی هم کار می‌کند؟', at: ago(7.5) },
      { admin: true, text: 'بله، هم‌زمان روی دو دستگاه.', at: ago(7.4) },
    ],
  })
  // The price is written out by hand; nothing here derives it from the card's dollar price, rate
  // and fee, so changing those leaves this order as it is.
  order(buys, {
    item_id: 'music',
    option_id: 'oyear',
    status: 'progress',
    price: 643_000,
    fields: [{ label: 'ایمیل', value: 'reza@example.com' }],
    created_at: ago(1),
    paid_at: ago(1),
    progress_at: ago(0.5),
  })
  order(buys, {
    item_id: 'films',
    option_id: 'omonth',
    status: 'pending',
    price: 265_000,
    created_at: ago(0.1),
    paid_at: ago(0.1),
  })
  const game = { item_id: 'gamecard', option_id: 'osmall', price: 95_000 }
  // The order is made without its delivery and kept in a variable, because selling a code needs
  // the order's id.
  const sold = order(buys, {
    ...game,
    status: 'done',
    auto: true,
    created_at: ago(4),
    paid_at: ago(4),
    done_at: ago(4),
  })
  // Takes the first ready code, marks it with this order, and puts the result on the order as its
  // delivery. With no ready code the slice would be empty and there would be nothing to hand over.
  sold.delivery = sellCodes(readyCodes('gamecard', 'osmall').slice(0, 1), sold.id)
  // Codes came only after it was bought.
  order(buys, {
    ...game,
    status: 'pending',
    created_at: ago(0.05),
    paid_at: ago(0.05),
    notes: [{ admin: false, text: 'اگر می‌شود امشب لازم دارم', at: ago(0.03) }],
  })
}
