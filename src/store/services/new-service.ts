import { snapGet } from '../../core/net/copies'
import { ck, offDel } from '../../core/net/offline'
import { held } from '../home/switch-state'
import type { ServiceList } from '../records'

/** Where the link dies right after a purchase, no list from before it tells the buyer that they own nothing and should buy. */
export async function forgetEmptyList(): Promise<void> {
  if (!held.services?.length) held.services = null
  const copy = await snapGet<ServiceList>('/services')
  if (!copy?.v.services.length) await offDel('kv', ck('/services'))
}
