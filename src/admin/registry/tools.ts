// Every tool of the console, once: where it is filed, what it is found by, how it opens, and what stands beside it.
import { faNum } from '../../core/format'
import { html } from '../../core/markup'
import { admFaGroup, openTool } from '../kit'
import { admLvBadge, admLvPill, admMbTxt, isOn, type Live } from './live'

export interface AdminTool {
  id: string
  sec: 'shop' | 'money' | 'more'
  grp?: 'msg' | 'support' | 'look' | 'tech'
  /** The key of its drawing. */
  ic: string
  t: string
  sub: string
  /** What else people call it. */
  kw: string
  /** The name of what opens it. */
  fn: string
  open?: () => unknown
  live?: Live
}

export const ADMIN_TOOLS: readonly AdminTool[] = [
  {
    id: 'aStore', sec: 'shop', ic: 'star', fn: 'adminStoreSheet', t: 'ویترین فروشگاه', sub: 'ترتیب، نام و روشن/خاموش بخش‌ها',
    kw: 'فروشگاه ویترین قفسه تب بخش ترتیب وضعیت سرویس ها روشن و خاموش کردن فروش ساخت سفارشی پیام خاموش',
  },
  {
    id: 'aPlans', sec: 'shop', ic: 'box', fn: 'adminPlansSheet', t: 'پلن‌ها و قیمت', sub: 'کارت‌های وی‌پی‌ان: حجم، مدت، قیمت',
    kw: 'پلن vpn وی پی ان فیلترشکن حجم گیگ مدت تعرفه پلن جدید',
  },
  {
    id: 'aSvcCards', sec: 'shop', ic: 'gift', fn: 'adminSvcCardsSheet', t: 'کارت‌های خدمات', sub: 'جی‌پی‌تی، گیفت‌کارت و هر خدمت دیگر',
    kw: 'خدمات سرویس chatgpt gpt جی پی تی چت جی پی تی گیفت کارت اپل اکانت ویرایش کارت',
  },
  {
    id: 'aPricing', sec: 'shop', ic: 'chart', fn: 'pricingFormSheet', t: 'قیمت حجم و زمان دلخواه', sub: 'نرخ هر گیگ و هر روز، گزینه‌های تمدید',
    kw: 'دلخواه سفارشی ساخت فرمول نرخ گیگ روز تمدید پلکان',
  },
  {
    id: 'aDiscounts', sec: 'shop', ic: 'ticket', fn: 'adminDiscountsSheet', t: 'کدهای تخفیف', sub: 'کد درصدی یا مبلغی برای خرید',
    kw: 'تخفیف کوپن کد',
    live: (_, { discounts_active }) => ({ sub: discounts_active ? `${faNum(discounts_active)} کد فعال` : '' }),
  },
  {
    id: 'aTest', sec: 'shop', ic: 'starf', fn: 'adminTestSheet', t: 'اکانت تست رایگان', sub: 'حجم و مدت اکانت آزمایشی',
    kw: 'تست رایگان آزمایشی امتحانی',
    live: (_, { test_enabled, test_mb, test_hours }) => admLvPill(test_enabled, isOn(test_enabled) ? `روشن · ${admMbTxt(test_mb)}، ${faNum(test_hours || 0)} ساعت` : ''),
  },
  {
    id: 'aPro', sec: 'shop', ic: 'starf', fn: 'adminProSheet', t: 'اشتراک پرو', sub: 'حجمِ ماهانه (فایل و تماس با خارج)، هدیه و پلن‌های پرو',
    kw: 'پرو محدودیت سهمیه فایل تماس بین المللی اشتراک',
    live: (_, { pro_enabled }) => admLvPill(pro_enabled),
  },
  {
    id: 'aProSubs', sec: 'shop', ic: 'users', fn: 'adminProSubsSheet', t: 'مشترکان پرو', sub: 'چه کسی پرو دارد، تا کی و چقدر پرداخته',
    kw: 'مشترک مشترکین پرو لیست اشتراک انقضا تمدید هدیه لغو',
    open: () => openTool('adminProSubsSheet', 'active'),
    live: (_, { pro_active }) => ({ sub: pro_active ? `${faNum(pro_active)} مشترکِ فعال` : '' }),
  },
  {
    id: 'aTopups', sec: 'money', ic: 'receipt', fn: 'adminTopupsSheet', t: 'درخواست‌های شارژ', sub: 'رسیدهای واریز که منتظر تأییدند',
    kw: 'شارژ رسید واریز کارت به کارت کیف پول تایید',
    live: ({ topups }) => admLvBadge(topups?.n),
  },
  {
    id: 'aSvcOrders', sec: 'money', ic: 'inbox', fn: 'adminSvcOrdersSheet', t: 'سفارش‌های خدمات', sub: 'سفارش‌هایی که باید تحویل بدهی',
    kw: 'سفارش خدمات تحویل صف',
    open: () => openTool('adminSvcOrdersSheet', 'open'),
    live: ({ services }) => admLvBadge(services),
  },
  {
    id: 'aAnalytics', sec: 'money', ic: 'chart', fn: 'adminAnalyticsSheet', t: 'گزارش فروش', sub: 'امروز، این هفته، این ماه',
    kw: 'گزارش فروش درآمد آمار نمودار مالی',
    open: () => openTool('adminAnalyticsSheet', '30d'),
  },
  {
    id: 'aSales', sec: 'money', ic: 'dl', fn: 'adminSalesSheet', t: 'خروجی اکسل', sub: 'فروش، شارژها و کاربران',
    kw: 'اکسل csv خروجی دانلود فایل',
  },
  {
    id: 'aRefund', sec: 'money', ic: 'undo', fn: 'adminRefundSheet', t: 'بازگشت وجه', sub: 'پس دادن پول یک سرویس به کیف‌پول',
    kw: 'بازگشت وجه ریفاند برگشت پول',
  },
  {
    id: 'aPay', sec: 'money', ic: 'card', fn: 'adminPaySheet', t: 'کارت بانکی و حداقل شارژ', sub: 'کارتی که مشتری به آن واریز می‌کند',
    kw: 'کارت بانکی شماره کارت حداقل شارژ',
    live: (_, { card_last4 }) => ({ sub: card_last4 ? html`کارت <span class="ltr">••••${String(card_last4).replace(/\D/g, '').slice(-4)}</span>` : 'هنوز کارتی ثبت نشده' }),
  },
  {
    id: 'aCrypto', sec: 'money', ic: 'wallet', fn: 'adminCryptoSheet', t: 'دلار و رمزارز', sub: 'نرخ دلار و پرداخت با تتر',
    kw: 'دلار نرخ ارز رمزارز کریپتو تتر usdt',
    live: (_, { usd_rate }) => ({ sub: Number(usd_rate) > 0 ? `نرخ دلار: ${admFaGroup(usd_rate)} تومان` : 'نرخ دلار تنظیم نشده' }),
  },
  {
    id: 'aAutoOk', sec: 'money', ic: 'check', fn: 'adminTopupsSheet', t: 'تأیید خودکار رسید', sub: 'رسیدی که بررسی نکردی، خودکار تأیید شود',
    kw: 'تایید خودکار رسید اتوماتیک',
    open: () => openTool('adminTopupsSheet', 'pending'),
    live: (_, { autoapprove, autoapprove_min }) => admLvPill(autoapprove, isOn(autoapprove) ? `روشن · ${faNum(autoapprove_min || 0)} دقیقه` : ''),
  },
  {
    id: 'aReward', sec: 'money', ic: 'gift', fn: 'adminRewardSheet', t: 'پاداش ثبت‌نام و دعوت', sub: 'هدیهٔ عضویت و سهم معرف',
    kw: 'پاداش دعوت معرف رفرال ثبت نام هدیه',
  },
  {
    id: 'aBroadcast', sec: 'more', grp: 'msg', ic: 'mega', fn: 'adminAnnounceSheet', t: 'اعلان به کاربران', sub: 'نوتیفیکیشن برای همه یا یک گروه',
    kw: 'اعلان به همه اطلاعیه پیام به همه پیام همگانی پیام در کانال',
  },
  {
    id: 'aStoryAll', sec: 'more', grp: 'msg', ic: 'image', fn: 'adminStoryAllSheet', t: 'استوری برای همه', sub: 'همهٔ کاربرها در بخشِ گفتگو می‌بینند و اعلان می‌گیرند',
    kw: 'استوری برای همه استوری همگانی اعلان استوری',
  },
  {
    id: 'aStartFlow', sec: 'more', grp: 'msg', ic: 'inbox', fn: 'adminStartFlowSheet', t: 'پیام‌های شروع اپ', sub: 'ترتیب و اولویت پیام‌هایی که بعد از نصب می‌آیند',
    kw: 'ترتیب پیام های شروع معرفی تور خوش آمد کارت ها',
  },
  {
    id: 'aBanner', sec: 'more', grp: 'msg', ic: 'house', fn: 'adminBannerSheet', t: 'بنر بالای خانه', sub: 'یک خط خبر یا تخفیف بالای صفحهٔ خانه',
    kw: 'بنر خانه',
  },
  {
    id: 'aWinback', sec: 'more', grp: 'msg', ic: 'undo', fn: 'adminWinbackSheet', t: 'یادآوری برای برگشتن', sub: 'برای کسانی که تمدید نکرده‌اند',
    kw: 'یادآوری برگشت بازگشت تمدید',
  },
  {
    id: 'aNotif', sec: 'more', grp: 'msg', ic: 'bell', fn: 'adminNotifSheet', t: 'تنظیمات نوتیفیکیشن', sub: 'ساعت سکوت و سقف روزانه',
    kw: 'نوتیفیکیشن اعلان سکوت سقف',
  },
  {
    id: 'aTickets', sec: 'more', grp: 'support', ic: 'ticket', fn: 'adminTicketsSheet', t: 'تیکت‌ها', sub: 'پیام‌های پشتیبانی کاربران',
    kw: 'تیکت پشتیبانی',
    live: ({ tickets }) => admLvBadge(tickets),
  },
  {
    id: 'aReports', sec: 'more', grp: 'support', ic: 'flag', fn: 'adminReportsSheet', t: 'گزارش‌های تخلف', sub: 'گزارش کاربران از یک کاربر، گروه یا پیام',
    kw: 'گزارش تخلف ریپورت',
    live: ({ reports }) => admLvBadge(reports),
  },
  {
    id: 'aResReq', sec: 'more', grp: 'support', ic: 'reseller', fn: 'adminResellerReqSheet', t: 'درخواست‌های نمایندگی', sub: 'کسانی که می‌خواهند نماینده شوند',
    kw: 'نمایندگی نماینده همکار',
    live: ({ resellers }) => admLvBadge(resellers),
  },
  {
    id: 'aRecovery', sec: 'more', grp: 'support', ic: 'key', fn: 'adminRecoverySheet', t: 'بازیابی رمز', sub: 'کسانی که رمز و کد بازیابی را گم کرده‌اند',
    kw: 'بازیابی رمز فراموشی پسورد',
    live: ({ recovery }) => admLvBadge(recovery),
  },
  {
    id: 'aAppUi', sec: 'more', grp: 'look', ic: 'palette', fn: 'adminAppUiSheet', t: 'اپ و بخش‌ها', sub: 'میان‌بر‌های خانه، تم، سقف گروه و فایل',
    kw: 'ظاهر تم نام پیام رسان بخش میان‌بر',
  },
  {
    id: 'aHelp', sec: 'more', grp: 'look', ic: 'book', fn: 'adminHelpSheet', t: 'راهنما و سؤالات', sub: 'سؤال‌های پرتکرار و آموزش اتصال',
    kw: 'راهنما سوالات متداول آموزش',
  },
  {
    id: 'aTerms', sec: 'more', grp: 'look', ic: 'privacy', fn: 'adminTermsSheet', t: 'قوانین و حریم خصوصی', sub: 'متنی که موقع ثبت‌نام دیده می‌شود',
    kw: 'قوانین حریم شرایط',
  },
  {
    id: 'aApps', sec: 'more', grp: 'look', ic: 'image', fn: 'adminAppsSheet', t: 'دانلود اپ‌ها', sub: 'لینک دانلود و آموزش هر پلتفرم',
    kw: 'دانلود اپ لینک اندروید آیفون ویندوز مک آیکون',
  },
  {
    id: 'aStickers', sec: 'more', grp: 'look', ic: 'sticker', fn: 'adminStickersSheet', t: 'استیکر و گیف', sub: 'بسته‌هایی که همه می‌بینند',
    kw: 'استیکر گیف',
  },
  {
    id: 'aVersion', sec: 'more', grp: 'look', ic: 'gift', fn: 'adminVersionSheet', t: 'نسخه و به‌روزرسانی', sub: 'نسخهٔ تازه، تغییرات و به‌روزرسانی اجباری',
    kw: 'نسخه آپدیت به روزرسانی اجباری تغییرات',
  },
  {
    id: 'aPanels', sec: 'more', grp: 'tech', ic: 'server', fn: 'adminPanelsSheet', t: 'پنل‌های وی‌پی‌ان', sub: 'سرورهایی که کانفیگ‌ها روی آن‌ها ساخته می‌شود',
    kw: 'پنل سرور وضعیت پنل ها مانیتور',
    live: ({ panels_down = [] }, { panels = 0 }) => ({
      ...admLvBadge(panels_down.length, true),
      sub: panels ? `${faNum(panels)} پنل · ${panels_down.length ? `${faNum(panels_down.length)} قطع` : 'همه وصل'}` : 'هنوز پنلی اضافه نشده',
    }),
  },
  {
    id: 'aManual', sec: 'more', grp: 'tech', ic: 'wrench', fn: 'adminManualConfigSheet', t: 'ساخت کانفیگ دستی', sub: 'کانفیگ برای یک کاربر، بدون کسر از کیف‌پول',
    kw: 'کانفیگ دستی ساخت سرویس',
  },
  {
    id: 'aMaint', sec: 'more', grp: 'tech', ic: 'maint', fn: 'adminMaintSheet', t: 'حالت تعمیر', sub: 'بستن موقت اپ یا چند بخش',
    kw: 'تعمیر بستن موقت',
    live: (_, { maintenance }) => admLvPill(maintenance, '', true),
  },
  {
    id: 'aGates', sec: 'more', grp: 'tech', ic: 'device', fn: 'adminGatesSheet', t: 'نصب اجباری اپ', sub: 'ورود فقط با اپ نصب‌شده',
    kw: 'نصب اجباری اپ تنظیمات اتصال',
  },
  {
    id: 'aRunbook', sec: 'more', grp: 'tech', ic: 'book', fn: 'adminRunbookSheet', t: 'راهنمای روز قطعی', sub: 'چه چیزی را به چه ترتیبی روشن کنم وقتی اینترنت قطع شد',
    kw: 'قطعی راهنما آموزش اینترنت ملی روز قطعی چکار کنم',
  },
  {
    id: 'aOutage', sec: 'more', grp: 'tech', ic: 'plug', fn: 'adminOutageSheet', t: 'اتصال هنگام قطعی', sub: 'حالت کم‌مصرف و آدرس‌های جایگزین برای روز قطعی',
    kw: 'قطعی آدرس جایگزین آینه اتصال تنظیمات کم مصرف کم‌مصرف حجم پینگ تست سرعت',
  },
  {
    id: 'aTunnel', sec: 'more', grp: 'tech', ic: 'globe', fn: 'adminTunnelSheet', t: 'تونل سرور هنگام قطعی', sub: 'راه سرور به بیرون وقتی اینترنت قطع است',
    kw: 'تونل قطعی اینترنت',
  },
  {
    id: 'aTg', sec: 'more', grp: 'tech', ic: 'chatb', fn: 'adminTelegramSheet', t: 'ربات تلگرام', sub: 'هشدارها و پشتیبان روزانه در تلگرام',
    kw: 'ربات تلگرام بات',
  },
  {
    id: 'aBackups', sec: 'more', grp: 'tech', ic: 'backup', fn: 'adminBackupsSheet', t: 'پشتیبان‌گیری', sub: 'نسخهٔ پشتیبان از اطلاعات',
    kw: 'پشتیبان بکاپ',
  },
  {
    id: 'a2fa', sec: 'more', grp: 'tech', ic: 'lock', fn: 'admin2FASheet', t: 'ورود دومرحله‌ای', sub: 'کد یک‌بارمصرف برای ورود مدیر',
    kw: 'ورود دو مرحله ای امنیت کد',
  },
  {
    id: 'aAlerts', sec: 'more', grp: 'tech', ic: 'bell', fn: 'adminAlertsSheet', t: 'هشدارهای سیستم', sub: 'قطعی پنل، پر شدن فضا و خطاها',
    kw: 'هشدار خطا',
    open: () => openTool('adminAlertsSheet', ''),
    live: ({ alerts }) => admLvBadge(alerts),
  },
  {
    id: 'aAudit', sec: 'more', grp: 'tech', ic: 'history', fn: 'adminAuditSheet', t: 'تاریخچهٔ کارها', sub: 'چه کسی، کی و چه چیزی را عوض کرد',
    kw: 'تاریخچه کارها لاگ مدیر',
  },
  {
    id: 'aActivity', sec: 'more', grp: 'tech', ic: 'history', fn: 'adminActivitySheet', t: 'لاگ فعالیت کاربران', sub: 'ورود، خرید و کارهای همهٔ کاربران',
    kw: 'لاگ فعالیت آخرین فعالیت ها کاربران',
  },
]

/** Tools that were taken into another one. */
export const ADM_TOOL_ALIAS: Record<string, string> = { aServices: 'aStore', aMonitor: 'aPanels', aSettings: 'aGates' }

/** What people still look for, and the tool that does it now. */
export const ADM_ALIASES: Record<string, string> = {
  'وضعیت سرویس': 'aStore',
  'وضعیت سرویس‌ها': 'aStore',
  'روشن و خاموش کردن فروش': 'aStore',
  'ساخت سفارشی': 'aStore',
  'مانیتور پنل': 'aPanels',
  'وضعیت پنل‌ها': 'aPanels',
  'آیکون اپ': 'aApps',
  'آیکون اپ‌ها': 'aApps',
  'حداقل نسخه خرید': 'aVersion',
  'به‌روزرسانی اجباری': 'aVersion',
  'اطلاعیه لحظه‌ای': 'aBroadcast',
  'پیام در کانال': 'aBroadcast',
  'خروجی اکسل': 'aSales',
  'سوالات متداول': 'aHelp',
  'آموزش اتصال': 'aHelp',
}
