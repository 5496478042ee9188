// What the people of the demo world have said to each other.
import type { Scene } from './drawn-files'

/**
 * Only `by` is required, so the compiler doesn't notice a line without content. In `TALKS` each
 * line has words, one attachment or both, and never two of the fields from `photo` to `call`.
 */
export interface Line {
  by: string
  /** Minutes since the line above. */
  after?: number
  /** The words, or the caption of a file. */
  say?: string
  /**
   * The name of a landscape in `drawn-files.ts`; a name that isn't drawn there doesn't compile.
   */
  photo?: Scene
  clip?: 'video' | 'videonote'
  /** Seconds. */
  voice?: number
  /**
   * A file name with its ending, not a title alone.
   */
  song?: string
  /**
   * `words` is the entire text of the file, line breaks included.
   */
  paper?: { name: string; words: string }
  sticker?: string
  gif?: string
  /**
   * Two decimal numbers in one text with a comma between them, as in '35.960000,51.430000'.
   */
  place?: string
  /**
   * The name of a person, who needn't take part in the talk: Alex sends Sara the card of Mina.
   */
  card?: string
  /**
   * The question itself is in `say`. Votes go from a person to the numbers of the options, counted
   * from 1 and not from 0 as in the polls of stories: with three options, [3] is the last one.
   * Without `multiple` everybody's list has a single number.
   */
  poll?: { options: string[]; multiple?: boolean; votes: Record<string, number[]> }
  /**
   * A call that took place has its seconds, such as 'voice' with 312; 'video-missed' goes without
   * them.
   */
  call?: { how: string; seconds?: number }
  /** Answers the line so many above. */
  to?: number
  /**
   * From a person to an emoji, so nobody can have more than one on a line.
   */
  likes?: Record<string, string>
  /** A photo that can be looked at once. */
  once?: true
  edited?: true
  /**
   * Belongs to the message and so to everybody in the talk, unlike `pinnedBy` below, which names
   * single people.
   */
  pinned?: true
}

/**
 * Times are kept as distances and not as dates, so the talks are as fresh whenever they are read.
 * People go by short names, and whoever writes, likes or votes in a talk must be among its
 * `people`.
 */
export interface Talk {
  /**
   * In `TALKS` a private talk has two people and a saved one only its owner.
   */
  type: 'private' | 'group' | 'channel' | 'saved'
  /** The first one is the owner. */
  people: string[]
  /**
   * Groups and channels have one; the private and saved talks below do without.
   */
  title?: string
  description?: string
  username?: string
  photo?: Scene
  /**
   * Those besides the owner: Sara, first among the people of the mountain group, isn't repeated
   * here.
   */
  admins?: string[]
  /** How many minutes ago the last line was written. */
  ended: number
  /** How many lines somebody hasn't read yet. */
  unread?: Record<string, number>
  /**
   * A matter of each person's own: the same talk can be pinned for one and not for another.
   */
  pinnedBy?: string[]
  mutedBy?: string[]
  /**
   * Oldest first. The order carries meaning, because `to` counts upwards from its line and `after`
   * is measured from the one before. A line put between a reply and what it answers makes the
   * reply point to the wrong one, unless its number is raised too.
   */
  lines: Line[]
}

/**
 * Moments are worked out from the end backwards. The channel ended 75 minutes ago and its last
 * line came 600 minutes after the one above, which is therefore 675 minutes old; that one came
 * after another 200, so the line before it is 875 minutes old. Unread counts are taken from the
 * end as well: the 2 of Sara in the first talk are the two lines Reza wrote after her missed call.
 * When lines are added or removed at the end, `ended` and `unread` have to be looked at again.
 */
export const TALKS: Talk[] = [
  {
    type: 'private',
    people: ['sara', 'reza'],
    ended: 6,
    unread: { sara: 2 },
    pinnedBy: ['sara'],
    lines: [
      { by: 'reza', say: 'سلام سارا، عکس‌های دیروز رو دیدی؟' },
      { by: 'sara', say: 'سلام! نه هنوز، بفرست ببینم 😍', after: 4 },
      { by: 'reza', photo: 'dawn', after: 2 },
      { by: 'reza', photo: 'noon' },
      { by: 'reza', photo: 'snow', say: 'این یکی از بالای گردنه‌ست، ساعت پنج صبح' },
      { by: 'sara', say: 'وای این آخری فوق‌العاده‌ست. با گوشی گرفتی؟', to: 1, likes: { reza: '🙏' } },
      { by: 'reza', say: 'آره، فقط نور رو یه کم پایین آوردم' },
      { by: 'sara', voice: 7, after: 9 },
      { by: 'reza', say: 'حتماً. **شنبه** چاپشون می‌کنم، __دو نسخه__ هم برای تو', to: 1, likes: { sara: '❤️' } },
      { by: 'sara', call: { how: 'voice', seconds: 312 }, after: 180 },
      {
        by: 'reza',
        paper: { name: 'فهرست وسایل.txt', words: 'چادر\nکیسه‌خواب\nچراغ پیشانی\nفلاسک چای\nدستکش\n' },
        say: 'این هم فهرست وسایل',
        after: 1200,
      },
      { by: 'sara', say: 'عالی. فلاسک با من، چادر با تو.\nراستی هوا رو چک کردی؟ ||نگو که باز برف میاد||' },
      { by: 'reza', place: '35.960000,51.430000', after: 3 },
      { by: 'reza', say: 'قرارمون اینجا، ۶:۳۰ صبح' },
      { by: 'sara', sticker: 'cool' },
      { by: 'sara', call: { how: 'video-missed' }, after: 300 },
      { by: 'reza', say: 'ببخشید توی مترو بودم، الان زنگ می‌زنم', to: 1, after: 14 },
      { by: 'reza', say: 'جمعه که یادت نرفته؟ ⛰' },
    ],
  },
  {
    type: 'private',
    people: ['mina', 'sara'],
    ended: 42,
    unread: { sara: 3 },
    lines: [
      { by: 'mina', say: 'سارا جان کتابی که گفتی تموم شد' },
      { by: 'sara', say: 'به این زودی؟! نظرت؟', after: 12 },
      {
        by: 'mina',
        say: 'فصل آخرش رو دو بار خوندم. یه جمله داره:\n> آدم‌ها شبیه خانه‌هایشان می‌شوند، نه برعکس.',
        after: 3,
        likes: { sara: '😮' },
      },
      { by: 'sara', say: 'دقیقاً همون‌جا رو زیرش خط کشیدم 😂', to: 1 },
      { by: 'sara', photo: 'dusk', say: 'امروز از پنجره', after: 400 },
      { by: 'mina', say: 'چه غروبی…', to: 1, after: 6 },
      { by: 'mina', song: 'بارانِ پاییز.wav', say: 'این رو باهاش گوش بده' },
      { by: 'sara', gif: 'heart-pulse', after: 20 },
      { by: 'mina', clip: 'videonote', after: 700 },
      { by: 'mina', photo: 'noon', once: true, after: 2 },
      { by: 'mina', say: 'پنج‌شنبه عصر کافهٔ همیشگی؟' },
      { by: 'mina', say: 'ساعت ۵ یا ۶، هر کدوم راحت‌تری', edited: true },
    ],
  },
  {
    type: 'private',
    people: ['alex', 'sara'],
    ended: 190,
    lines: [
      { by: 'alex', say: 'Hi Sara! سلام، حال شما چطور است؟ 😅' },
      { by: 'sara', say: 'سلام Alex، عالی! فارسی‌ت خیلی بهتر شده 👏', after: 8 },
      { by: 'alex', say: 'مرسی! Today I learned the word «دلتنگی». Is there an English word for it?', after: 2 },
      {
        by: 'sara',
        say: 'Not really. نزدیک‌ترین چیز «missing someone»ه، ولی دلتنگی بیشتر از اینه',
        likes: { alex: '❤️' },
      },
      { by: 'alex', say: 'Then I will keep it in Persian.' },
      { by: 'alex', say: '```\nman deltangam\nto deltangi\n```\nRight?', after: 5 },
      { by: 'sara', say: 'آفرین، همینه ✅ برای تمرین این رو هم بخون: `می‌خواهم بروم`', to: 1 },
      { by: 'alex', card: 'mina', say: 'Mina', after: 60 },
      { by: 'sara', say: 'مینا عالیه، حتماً باهاش حرف بزن. She is the best teacher I know!' },
    ],
  },
  {
    type: 'private',
    people: ['reza', 'mina'],
    ended: 1500,
    unread: { reza: 1 },
    lines: [
      { by: 'reza', say: 'مینا، جمعه میای کوه؟' },
      { by: 'mina', say: 'اگه چای با تو باشه آره ☕', after: 30 },
    ],
  },
  {
    type: 'private',
    people: ['sara', 'admin'],
    ended: 4300,
    lines: [
      { by: 'sara', say: 'سلام، روی گوشیِ تازه هم می‌تونم با همین حساب وارد بشم؟' },
      {
        by: 'admin',
        say: 'سلام سارا جان، بله. با همان نام کاربری و رمز وارد شو؛ پیام‌های قدیمی هم همان‌جا باز می‌شوند.',
        after: 7,
      },
      { by: 'sara', say: 'ممنون 🙏', likes: { admin: '👍' } },
    ],
  },
  {
    type: 'group',
    people: ['sara', 'reza', 'mina', 'alex', 'reseller'],
    title: 'کوهِ جمعه ⛰',
    photo: 'noon',
    admins: ['reza'],
    description: 'هر جمعه یک قله. قرار: پارکینگِ پایینِ دربند',
    ended: 11,
    unread: { sara: 4, mina: 9 },
    lines: [
      {
        by: 'reza',
        say: 'بچه‌ها برنامهٔ این هفته: **توچال از مسیر شیرپلا**',
        pinned: true,
        likes: { mina: '🔥', alex: '🔥', sara: '👍' },
      },
      { by: 'mina', say: 'سخته؟ من تازه‌کارم‌ها', after: 6 },
      { by: 'reza', say: 'نه، چهار ساعت آروم. وسطش هم صبحانه', to: 1 },
      { by: 'alex', say: 'What should I bring? چه چیزی بیاورم؟', after: 3 },
      {
        by: 'sara',
        say: 'Warm gloves, water and good mood 😄\nدستکش، آب و حال خوب',
        to: 1,
        likes: { alex: '😂', reza: '😂' },
      },
      {
        by: 'sara',
        say: 'کی حرکت کنیم؟',
        after: 40,
        poll: { options: ['۵:۳۰ صبح', '۶:۳۰ صبح', '۷:۳۰ صبح'], votes: { reza: [1], mina: [3], alex: [2], sara: [2] } },
      },
      { by: 'reseller', say: 'من با ماشین میام، سه نفر جا دارم', after: 15 },
      { by: 'mina', say: 'یکیش من 🙋‍♀️' },
      { by: 'alex', say: 'And me please!' },
      { by: 'reza', photo: 'snow', say: 'الان از دوربینِ ایستگاه پنج', after: 600 },
      { by: 'reza', photo: 'dawn' },
      { by: 'sara', sticker: 'love' },
      { by: 'mina', voice: 4, after: 5 },
      { by: 'reza', say: '@sara طناب دستِ توئه؟', after: 120 },
      { by: 'sara', say: 'آره، گذاشتمش دمِ در', to: 1 },
      { by: 'mina', say: 'من کیک می‌پزم 🍰', after: 30, likes: { sara: '❤️', reza: '❤️', reseller: '❤️' } },
      { by: 'alex', say: 'کیک! این کلمه را بلدم' },
      { by: 'reseller', say: 'پس ۶:۳۰ جلوی مترو تجریش', pinned: true },
      { by: 'reza', say: 'قرارمون قطعی شد ✅' },
    ],
  },
  {
    type: 'group',
    people: ['reza', 'sara', 'mina', 'admin'],
    title: 'ورودی‌های ۹۴',
    ended: 2900,
    unread: { sara: 1 },
    mutedBy: ['sara'],
    lines: [
      { by: 'reza', say: 'کی عکس جشن فارغ‌التحصیلی رو داره؟' },
      { by: 'mina', say: 'من یه پوشه دارم، امشب می‌فرستم', after: 50 },
      { by: 'admin', say: 'چقدر زود گذشت…', after: 10, likes: { sara: '😢', mina: '😢' } },
    ],
  },
  {
    type: 'channel',
    people: ['admin', 'sara', 'reza', 'mina', 'alex', 'reseller'],
    title: 'روزنامهٔ کوه',
    username: 'kooh',
    photo: 'dusk',
    description: 'هوا، مسیر و عکسِ کوه‌های ایران',
    ended: 75,
    unread: { sara: 2, reza: 5, alex: 8 },
    lines: [
      { by: 'admin', say: '**به روزنامهٔ کوه خوش آمدید** 🏔\nاینجا هر روز وضع هوا و مسیرها را می‌نویسیم.' },
      {
        by: 'admin',
        photo: 'noon',
        say: 'دیواره‌های علم‌کوه، امروز ظهر',
        after: 1400,
        likes: { sara: '😮', reza: '🔥' },
      },
      {
        by: 'admin',
        say: 'پنج چیز که در کولهٔ زمستانی لازم است:\n۱. چراغ پیشانی\n۲. پتوی نجات\n۳. آبِ گرم\n۴. نقشهٔ چاپی\n۵. سوت',
        after: 900,
        pinned: true,
      },
      { by: 'admin', say: 'راهنمای کاملِ مسیر: https://example.org/tochal', after: 300 },
      {
        by: 'admin',
        say: 'قلهٔ بعدی کدام باشد؟',
        after: 800,
        poll: {
          options: ['دماوند', 'سبلان', 'دنا'],
          multiple: true,
          votes: { sara: [1, 3], reza: [1], mina: [2], alex: [1, 2] },
        },
      },
      { by: 'admin', clip: 'video', say: 'طلوع از پناهگاه', after: 1000, likes: { mina: '❤️' } },
      { by: 'admin', paper: { name: 'شماره‌های امداد.txt', words: 'امداد و نجات: ۱۱۲\nهلال احمر: ۱۴۷\n' }, after: 200 },
      { by: 'admin', say: '⚠️ __هشدار__: از فردا ظهر باد شدید در ارتفاعات البرز. صعود را عقب بیندازید.', after: 600 },
    ],
  },
  {
    type: 'saved',
    people: ['sara'],
    ended: 5000,
    lines: [
      { by: 'sara', say: 'رمزِ وای‌فای کافه: chai-1402' },
      { by: 'sara', say: 'فیلم‌هایی که باید ببینم:\n- درخت گلابی\n- خانهٔ دوست کجاست', after: 2000 },
      { by: 'sara', photo: 'dawn', after: 10 },
    ],
  },
]
