// For the tests of the money tools: a server that answers as told, and somebody who taps and types.
import { vi } from 'vitest'
import { $, $$ } from '../../core/dom'
import { api, ApiError } from '../../core/net/api'
import { ADM } from '../kit'

export const server: Record<string, unknown> = {}
/** What was sent, reads and the badge's own question left out. */
export const sent: [path: string, body: unknown][] = []

/** `server[path]` answers; an Error is a refusal, a function is called. Call it in a mocked `api`. */
export function answer(): void {
  vi.mocked(api).mockImplementation(async (path, { method, body } = {}) => {
    if (method === 'POST') sent.push([path, body])
    const given = server[path]
    const result: unknown = typeof given === 'function' ? await (given as () => unknown)() : given
    if (result instanceof Error) throw result
    return result as never
  })
}
export const refusal = (message: string, status = 409, more: object = {}): ApiError =>
  new ApiError(message, { status, data: { error: message, ...more } })

export function reset(): void {
  for (const path of Object.keys(server)) delete server[path]
  sent.length = 0
  for (const layer of $$('.sheet-overlay, .ui-confirm, .toast')) layer.remove()
  Object.assign(ADM, { stack: [], nav: 0, flow: null })
}

/** Lets what is under way come to its end. */
export const settle = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
export async function tap(selector: string): Promise<void> {
  $(selector)!.click()
  await settle()
}
export async function type(selector: string, words: string): Promise<void> {
  const field = $<HTMLInputElement>(selector)!
  field.value = words
  field.dispatchEvent(new Event('input', { bubbles: true }))
  await settle()
}
/** Answers the question on screen, which is given back. */
export async function reply(yes: boolean): Promise<string | null> {
  const words = $('.ui-confirm-card')!.getAttribute('aria-label')
  await tap(`.ui-confirm [data-${yes ? 'yes' : 'no'}]`)
  return words
}
export const said = (): string | undefined => $('.toast')?.textContent
export const trouble = (): string | undefined => $$('.adm-err').find(line => !line.hidden)?.textContent
