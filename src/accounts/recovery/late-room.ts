import { late } from '../../core/late'

export const recovery = late(() => import('./room'))

/** What may have been waiting since the last time. */
export async function afterStart(): Promise<void> {
  const { checkHelp, askWhoIsNew } = await recovery.load()
  checkHelp()
  askWhoIsNew()
}

export function greetNewcomer(): void {
  recovery.load().then(
    ({ askNewcomer }) => askNewcomer(),
    () => {
      /* the first purchase asks too */
    },
  )
}
