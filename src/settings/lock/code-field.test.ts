import { expect, test } from 'vitest'
import { codeField, TypedCode } from './code-field'
import { element, html } from '../../core/markup'

test('only typed digits are the code, and none of them stays in the field for the browser to keep', () => {
  const panel = element(html`
    <p>${codeField('code')}</p>
  `)
  const code = new TypedCode('code', panel)
  const { field } = code
  const seen: string[] = []
  const tell = (event: Event): void => {
    field.dispatchEvent(event)
    expect(field.value).not.toMatch(/\d/)
    seen.push(code.text)
  }
  const type = (data: string): void => {
    field.value += data
    tell(new InputEvent('input', { inputType: 'insertText', data }))
  }
  const fill = (event: Event): void => {
    field.value = '9999'
    tell(event)
  }
  fill(new Event('input'))
  fill(new InputEvent('input', { inputType: 'insertReplacementText', data: '9999' }))
  for (const key of ['1', '۲', 'x', '3']) type(key)
  fill(new Event('input'))
  field.value = ''
  tell(new InputEvent('input', { inputType: 'deleteContentBackward', data: null }))
  type('456789012')
  expect(seen).toEqual(['', '', '1', '12', '12', '123', '123', '12', '12456789'])
  expect(panel.textContent.trim()).toBe('•'.repeat(8))
  field.select()
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }))
  field.value = ''
  tell(new InputEvent('input', { inputType: 'deleteContentBackward', data: null }))
  expect(code.text).toBe('')
})
