// What the queues of requests share: a card's deed runs once, and a finished card leaves the list where it is.
import { busyButton } from '../../core/ui/busy'
import { admCollapse, admEmptyIfNone, tellAdmin } from '../kit'
import { refreshAdminNeed } from '../tab/badge'

/** Runs what a card's button does; the card stays when it fails. */
export async function settle<Answer>(
  button: HTMLButtonElement,
  work: () => Promise<Answer>,
  done: (answer: Answer) => void,
): Promise<void> {
  await busyButton(button, '', async () => {
    let answer: Answer
    try {
      answer = await work()
    } catch (failure) {
      return tellAdmin(failure)
    }
    done(answer)
    void refreshAdminNeed()
  })
}

export function finish(card: HTMLElement, empty: string): void {
  const list = card.parentElement
  admCollapse(card, () => admEmptyIfNone(list, empty))
}

/** A tap on a deed of a card, with the record that the card stands for. */
export function onDeed<Item extends { id: number }>(
  list: HTMLElement,
  items: readonly Item[],
  act: (deed: string, item: Item, button: HTMLButtonElement, card: HTMLElement) => void,
): void {
  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>('[data-deed]')
    const card = button?.closest<HTMLElement>('.adm-queue')
    const item = items.find(({ id }) => id === Number(card?.dataset.id))
    if (button && card && item) act(button.dataset.deed!, item, button, card)
  })
}
