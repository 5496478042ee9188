import { beforeEach, expect, test } from 'vitest'
import { bumpEmoji, graphemes, isEmoji, REACTION_SET, topEmojis } from './emoji'
import { EMOJI_CATEGORIES, searchEmojis } from './emoji-tables'

beforeEach(() => localStorage.clear())

test('the picker lists whole emoji, each once in its category', () => {
  expect(EMOJI_CATEGORIES.map(({ key, list }) => `${key} ${list.length}`)).toEqual([
    'smileys 197',
    'animals 137',
    'food 108',
    'activity 83',
    'travel 117',
    'objects 182',
    'symbols 232',
    'flags 46',
  ])
  for (const { list } of EMOJI_CATEGORIES) {
    expect(new Set(list).size).toBe(list.length)
    expect(list.filter(emoji => graphemes(emoji).length !== 1)).toEqual([])
  }
  const all = EMOJI_CATEGORIES.flatMap(category => category.list)
  expect(all.filter(emoji => emoji.includes('\u200D'))).toEqual(['🐻‍❄️', '🏳️‍🌈', '🏴‍☠️'])
  expect(
    all.filter(emoji => /^\P{Emoji_Presentation}$/u.test(emoji)),
    'these would show as plain text',
  ).toEqual([])
  expect(REACTION_SET.filter(emoji => !all.includes(emoji))).toEqual([])
  expect(all.filter(emoji => !isEmoji(emoji))).toEqual([])
})

test.each(['', 'سلام', '6037-9911', '6', '👍👍', '👍 6037', '1️⃣2️⃣', '🇮🇷🇮🇷'])('%j is no emoji', text => {
  expect(isEmoji(text)).toBe(false)
})

test.each([
  [' LOVE ', 18, '🥰'],
  ['cat', 6, '🐱'],
  ['a', 102, '😀'],
  ['i love you', 18, '🥰'],
  ['ماهی', 4, '☀️'],
  ['  ', 0, undefined],
  ['zzzz', 0, undefined],
])('a search for %j finds %i', (query, count, first) => {
  const found = searchEmojis(query)
  expect([found.length, found[0]]).toEqual([count, first])
  expect(new Set(found).size).toBe(count)
})

test('the most used come first, equals in the order of their first use', () => {
  expect(topEmojis()).toEqual([])
  for (const emoji of ['😂', '❤️', '🔥', '❤️']) bumpEmoji(emoji)
  expect(topEmojis()).toEqual(['❤️', '😂', '🔥'])
  expect(topEmojis(1)).toEqual(['❤️'])
})

test.each(['[1]', 'null', '"x"', '{broken'])('a spoilt count %s is left alone', stored => {
  localStorage.setItem('emojiFreq', stored)
  bumpEmoji('🔥')
  expect(topEmojis()).toEqual([])
  expect(localStorage.getItem('emojiFreq')).toBe(stored)
})
