import { expect, test, vi } from 'vitest'
import { openNoticed } from './noticed-chat'
import { app } from '../core/app'
import { $ } from '../core/dom'

test.each(['mcOv', 'storyCreator'])(
  'with %s on the screen a notice opens its chat only once that was given up',
  async id => {
    const close = vi.fn()
    const work = Object.assign(document.createElement('div'), { id, _close: close })
    document.body.replaceChildren(work)
    app.openChat = vi.fn(async () => undefined)
    const answered = async (answer: 'no' | 'yes'): Promise<void> => {
      const opening = openNoticed(3)
      $(`.ui-confirm [data-${answer}]`)!.click()
      await opening
    }
    await answered('no')
    expect([close, app.openChat].map(one => vi.mocked(one).mock.calls.length)).toEqual([0, 0])
    await answered('yes')
    expect(close).toHaveBeenCalledOnce()
    expect(app.openChat).toHaveBeenCalledWith(3)
  },
)
