// With whom the signs of a secret chat were compared. Should the server end that chat and begin another one, its key is a new one, perhaps with somebody in between.
import { ck, offChange, offGet } from '../../core/net/offline'

/** By person, this device's own half in the chat whose signs were compared last. */
type Compared = Record<number, string>

export async function isNewKey(personId: number | undefined, own: string): Promise<boolean> {
  const compared = (await offGet<Compared>('kv', ck('compared')))?.[personId ?? 0]
  return !!compared && compared !== own
}

export async function noteCompared(personId: number, own: string): Promise<void> {
  await offChange<Compared>('kv', ck('compared'), all => ({ ...all, [personId]: own }))
}
