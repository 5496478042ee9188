import { expect, test } from 'vitest'
import { questionsOf, supportTiles } from './topics'
import { S } from '../../core/state'
import { referralMessage } from '../referral/referral'

test("a question belongs to its first topic only, and the staff's answer stands before ours", () => {
  const faq = [
    { q: 'با کارت چطور سرویس بخرم؟', a: '۱' },
    { q: 'چطور سرویسم را تمدید کنم؟', a: 'جوابِ ما' },
    { q: 'V2Ray چیست؟', a: '۳' },
  ]
  expect(questionsOf('پرداخت و کیفِ پول', faq)[0]!.a).toBe('۱')
  expect(questionsOf('سرویس و تمدید', faq).map(({ a }) => a)).toEqual(['جوابِ ما'])
  expect(questionsOf('اتصال', faq).some(({ a }) => a === '۳')).toBe(false)
})

test('the staff hide, move and rename topics; a strange one is left out', () => {
  S.ui = { support_tiles: [{ k: 'حساب و ورود', t: 'ورود' }, { k: 'اتصال', hidden: true }, { k: 'چیز دیگر' }] }
  expect(supportTiles()).toMatchObject([{ key: 'حساب و ورود', title: 'ورود', line: 'رمز و ورود' }])
  S.ui = {}
  expect(supportTiles()).toHaveLength(4)
})

test('an invitation carries its link once, or wherever the staff want it', () => {
  const link = 'https://vesk.test/#ref=$&1'
  expect(referralMessage(link, { code: '1', msg: '{link} یا {link}' })).toBe(`${link} یا ${link}`)
  expect(referralMessage(link, { code: '1', msg: ' بیا ' })).toBe(`بیا\n${link}`)
  const own = referralMessage(link, { code: '1', msg: '  ' })
  expect([own.endsWith(link), own.includes('هدیه')]).toEqual([true, false])
  expect(referralMessage(link, { code: '1', bonus: 5000 })).toContain('هدیه به کیف‌پولت')
})
