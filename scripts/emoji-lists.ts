/**
 * What the picker offers: per category whole groups of Unicode's list (its order is kept) and single emoji,
 * without the ones that nobody sends or that cheap phones draw as a box.
 */
export interface EmojiCategoryPlan {
  /**
   * Key, icon and name are written unescaped between single quotes in the made file, so an
   * apostrophe in them would break it.
   */
  key: string
  icon: string
  name: string
  holds: string
  /**
   * Taken away last, so it wins over `holds` even for single signs: 🌖 stands in both under
   * `animals` and isn't offered there. A sign must be written exactly as the list has it,
   * including its variation mark.
   */
  without: string
}

/**
 * Shared by two categories, since repeats are dropped only within one. `symbols` then takes 🩷, 🩵
 * and 🩶 away again, while `smileys` keeps them.
 */
export const HEARTS = '🩷❤️🧡💛💚🩵💙💜🤎🖤🩶🤍💔❣️💕💞💓💗💖💘💝'

export const PLANS: EmojiCategoryPlan[] = [
  {
    key: 'smileys',
    icon: '😀',
    name: 'لبخند و افراد',
    holds: `face-smiling face-affection face-tongue face-hand face-neutral-skeptical face-sleepy face-unwell face-hat face-glasses
      face-concerned face-negative face-costume cat-face monkey-face hand-fingers-open hand-fingers-partial hand-single-finger
      hand-fingers-closed hands hand-prop body-parts 💋 ${HEARTS} 💯💥💫💦💨🕳️💬🗨️🗯️💭💤`,
    without: '🫠🫢🫣🫥🫨🫩🫤🫪🫱🫲🫳🫴🫷🫸🫰🫵🫦🖕🫀🫁🦿🦻🗨️',
  },
  {
    key: 'animals',
    icon: '🐻',
    name: 'حیوانات و طبیعت',
    holds: `animal-mammal 🐻‍❄️🙈 animal-bird animal-amphibian animal-reptile animal-marine animal-bug plant-flower plant-other
      🌞🌝🌚🌛🌜🌙🌕🌖🌗🌘🌑🌒🌓🌔⭐🌟✨⚡☄️🔥💥🌪️🌈☀️🌤️⛅🌥️☁️🌦️🌧️⛈️🌩️🌨️❄️☃️⛄🌬️💧🌊🌫️☔☂️`,
    without:
      '🫎🫏🪽🪿🫍🪸🪼🪷🪻🪹🪺🪾🦧🦮🐩🐅🐆🦬🐂🐃🐽🐏🐐🐫🦣🦛🐁🐀🦫🦡🦦🦨🦃🦤🪶🐲🦕🐋🦭🐡🦪🦐🪲🦗🪳🪰🪱🦠🦟🕸️💮🏵️🪴☘️🌖🌗🌘🌒🌓🌔🌚🌜',
  },
  {
    key: 'food',
    icon: '🍔',
    name: 'خوراکی و نوشیدنی',
    holds: 'food-fruit food-vegetable food-prepared food-asian food-sweet drink dishware',
    without: '🫘🫚🫛🫜🫗🫙🫑🫓🫔🫕🥮🥠🍥🍘🍢🍡🏺🔪🧉🥡🧇',
  },
  {
    key: 'activity',
    icon: '⚽',
    name: 'فعالیت',
    holds: 'sport person-sport 🧗🧘 award-medal 🎫🎟️🎪🎭🎨🎬🎤🎧🎼 musical-instrument game',
    without: '🪊🪇🪈🪉🪩🥏🏏🥍🥌🪀🪅🪆🎴🎽🤿',
  },
  {
    key: 'travel',
    icon: '✈️',
    name: 'سفر و مکان',
    holds:
      'transport-ground transport-air transport-water place-map place-geographic place-building place-religious place-other 🎆🎇🌠🌌',
    without: '🛞🛟🛘🛝🎪🚈🚝🚞🚋🚍🚔🚖🚘🦼🛻🛢️🚟💺🌏🌐🗾🛖🏤💈🏚️♨️',
  },
  {
    key: 'objects',
    icon: '💡',
    name: 'اشیاء',
    holds: `⌚ phone computer light-video 🎙️🎚️🎛️📻 ⏱️⏲️⏰🕰️⌛⏳ 📡 money 💎 tool science medical household other-object 🕳️🛎️🧳
      event mail book-paper office writing lock`,
    without: '🎬✨🎆🎇🎟️🎫🪫🪎🪏🩼🩻🫧🪬🪪🖲️📽️🎚️🎛️⏲️⚒️🗜️⛓️⚱️🎗️🗳️🗂️🗒️🖇️🗃️🗄️🖋️📟📠💽📼🪤🪠🪝🎐🎏🎋',
  },
  {
    key: 'symbols',
    icon: '❤️',
    name: 'نمادها',
    holds: `${HEARTS}💟 religion zodiac alphanum transport-sign warning punctuation 💯💤💢 other-symbol currency keycap av-symbol arrow math geometric`,
    without: '🩷🩵🩶🪯🫟🛜🟰⚕️⚜️〽️🈂️🈷️⏏️✴️',
  },
  {
    key: 'flags',
    icon: '🏁',
    name: 'پرچم‌ها',
    holds: '🏁🚩🎌🏴🏳️🏳️‍🌈🏴‍☠️ 🇮🇷🇦🇫🇮🇶🇸🇦🇦🇪🇹🇷🇶🇦🇰🇼🇴🇲🇧🇭🇸🇾🇱🇧🇯🇴🇵🇸🇾🇪🇪🇬🇺🇸🇬🇧🇨🇦🇫🇷🇩🇪🇮🇹🇪🇸🇷🇺🇨🇳🇯🇵🇰🇷🇮🇳🇵🇰🇧🇷🇦🇺🇮🇩🇲🇾🇦🇿🇦🇲🇹🇲🇹🇯🇺🇿🇰🇿',
    without: '',
  },
]
