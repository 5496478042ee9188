import { expect, test } from 'vitest'
import { voteRows, type StoryView } from './seen-rows'
import { $$ } from '../../core/dom'
import { nodes } from '../../core/markup'
import type { PollElement } from '../types'

test.each([
  [
    [0, 0, 1],
    ['0.67', '0.33'],
  ],
  [[], ['0', '0']],
  [[1], ['0', '1']],
])('votes for %j fill the bars to %j', (choices, parts) => {
  const voters = choices.map(
    (choice, user_id) =>
      ({
        user_id,
        display_name: 'x',
        viewed_at: 0,
        votes: [
          { el: 0, choice: 1 - choice },
          { el: 2, choice },
        ],
      }) as StoryView,
  )
  const drawn = nodes(voteRows(voters, 2, { t: 'poll', q: '', o: ['آره', 'نه'] } as PollElement))
  expect($$('.poll-bar > i', drawn).map(({ style }) => style.getPropertyValue('--part'))).toEqual(parts)
  expect($$('.tag', drawn).map(({ textContent }) => textContent)).toEqual(choices.map(choice => ['آره', 'نه'][choice]))
})
