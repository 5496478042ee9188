// English lies over the Persian page: whatever is put there is looked up before it is painted. A Persian reader loads none of this.
import { deviceMemory } from '../device'
import address from './english.txt?url'
import { bringEnglish, ENGLISH_CACHE, heldEnglish } from './held-english'
import { outside } from './lang'
import type { Phrases } from './phrases'

const ATTRIBUTES = ['placeholder', 'title', 'aria-label', 'alt']
/** What people wrote and what they are called stands in these. The app's own words in there say so with `translate="yes"`. */
const OWN_WORDS = '[translate], bdi, [dir="auto"], textarea, .avatar, .letter'
/** Without any English on the device the page doesn't wait longer for it. */
const PATIENCE = 3000

let phrases: Phrases | undefined

export async function applyLanguage(): Promise<void> {
  const root = document.documentElement
  root.lang = 'en'
  root.dir = document.body.dir = 'ltr'
  outside.words = text => phrases?.trPhrase(text) ?? text
  const fresh = bringEnglish(address).then(learn, reason => console.warn('[english]', reason))
  const held = await heldEnglish()
  if (held) phrases ??= held
  else await Promise.race([fresh, new Promise(resolve => { setTimeout(resolve, PATIENCE) })])
  const observer = new MutationObserver(changes => {
    for (const { type, target, addedNodes, attributeName } of changes) {
      if (type === 'attributes') attribute(target as Element, attributeName!)
      else (type === 'characterData' ? [target] : addedNodes).forEach(walk)
    }
    // Its own words need no second look.
    observer.takeRecords()
  })
  walk(document.body)
  observer.observe(document.body, { subtree: true, childList: true, characterData: true, attributeFilter: ATTRIBUTES })
}

function learn(newest: Phrases): void {
  phrases = newest
  walk(document.body)
}

/** Translates a node and everything under it. */
function walk(node: Node): void {
  if (node instanceof Text) return words(node)
  if (!(node instanceof Element)) return
  for (const element of [node, ...node.querySelectorAll(ATTRIBUTES.map(name => `[${name}]`).join())]) ATTRIBUTES.forEach(name => attribute(element, name))
  const texts = document.createTreeWalker(node, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) words(texts.currentNode as Text)
}

function words(text: Text): void {
  const { data } = text, english = phrases?.trPhrase(data)
  if (english === undefined) return
  const holder = text.parentElement?.closest(OWN_WORDS)
  const kind = holder?.getAttribute('translate')
  if (!holder || kind === 'yes' || (!kind && phrases!.isGivenName(data))) text.data = data.replace(data.trim(), () => english)
}

function attribute(element: Element, name: string): void {
  const value = element.getAttribute(name), english = value && phrases?.trPhrase(value)
  if (english) element.setAttribute(name, english)
}

/** Fails when its English can't come: the next start must have it, also without a network. */
export async function setLang(lang: string): Promise<void> {
  if (lang === 'en') await bringEnglish(address)
  else await caches?.delete(ENGLISH_CACHE).catch(() => undefined /* notices stay English */)
  deviceMemory.set('lang', lang)
  location.reload()
}
