// The picker's lists and its search: loaded when a picker first opens.
import { graphemes } from './emoji'

export { EMOJI_CATEGORIES, type EmojiCategory } from './emoji-categories'

/** The emoji of every row that a keyword of theirs leads to, each once, in the table's order. */
export function searchEmojis(query: string): string[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return []
  const rows = EMOJI_SEARCH_MAP.filter(([keywords]) =>
    keywords.split(' ').some(word => word.includes(wanted) || wanted.includes(word)),
  )
  return [...new Set(rows.flatMap(([, emoji]) => graphemes(emoji)))]
}

/** Keywords, and the emoji they lead to. */
const EMOJI_SEARCH_MAP: readonly (readonly [keywords: string, emoji: string])[] = [
  ['smile happy لبخند خوشحال', '😀😃😄😁🙂😊😉☺️'],
  ['laugh lol خنده قهقهه', '😂🤣😆😅'],
  ['love heart عشق قلب دوست', '🥰😍😘❤️🧡💛💚💙💜🤍🖤💕💞💓💗💖💘😻'],
  ['kiss بوس', '😘😗😚😙💋'],
  ['sad cry غم گریه ناراحت', '😢😭😟☹️🙁😔😞😥😪'],
  ['angry mad عصبانی خشم', '😠😡🤬👿😤'],
  ['cool خفن عینک', '😎🤓🧐'],
  ['wow surprise تعجب', '😮😯😲😳🤯'],
  ['think فکر', '🤔🫡🤨'],
  ['sick بیمار مریض', '🤒🤕🤢🤮🤧😷'],
  ['sleep خواب', '😴😪🥱💤'],
  ['party جشن تولد', '🥳🎉🎊🎈🎂🍰'],
  ['fire آتش داغ', '🔥'],
  ['star ستاره', '⭐🌟✨💫'],
  ['ok like good تایید عالی', '👍👌🤙✅💯'],
  ['no bad دیسلایک', '👎❌⛔'],
  ['clap تشویق دست', '👏🙌'],
  ['pray thanks دعا تشکر', '🙏'],
  ['hand wave سلام دست', '👋🤚✋🖐️'],
  ['strong قدرت', '💪'],
  ['hundred صد', '💯'],
  ['poop', '💩'],
  ['ghost skull روح اسکلت', '👻💀☠️'],
  ['robot ربات', '🤖'],
  ['cat گربه', '🐱😺😸😹😻🐈'],
  ['dog سگ', '🐶🐕'],
  ['animal حیوان', '🐶🐱🦊🐻🐼🦁🐮🐷🐸🐵'],
  ['food غذا خوراکی', '🍔🍕🍟🌭🌮🌯🍣🍜🍱🥪'],
  ['fruit میوه', '🍎🍊🍌🍉🍇🍓🍑🥭🍍'],
  ['coffee tea قهوه چای', '☕🍵'],
  ['drink نوشیدنی', '🍺🍻🥂🍷🍸🍹🥤🧋'],
  ['car ماشین', '🚗🚕🚙🏎️🚓'],
  ['plane travel سفر هواپیما', '✈️🛫🚀🛸'],
  ['money پول', '💰💵💸💳'],
  ['phone گوشی', '📱☎️'],
  ['music موسیقی', '🎵🎶🎤🎧🎸🥁'],
  ['gift هدیه', '🎁'],
  ['flag پرچم ایران', '🏁🚩🏳️🏴🇮🇷'],
  ['sun moon خورشید ماه', '☀️🌙🌝⭐'],
  ['rain snow باران برف', '🌧️❄️☃️⛈️'],
  ['flower گل', '🌹🌷🌸🌻🌼💐🥀'],
  ['check تیک', '✅☑️✔️'],
  ['cross ضربدر', '❌✖️'],
  ['question warning سوال هشدار', '❓❗⚠️🚫'],
]
