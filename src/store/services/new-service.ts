import { snapGet } from '../../core/net/copies'
import { ck, offDel } from '../../core/net/offline'
import { works } from '../home/connects-with'
import { held } from '../home/switch-state'
import type { ServiceList } from '../records'

/** Before something is bought: should the link or the app die over it, no old list tells its buyer that they own nothing that works and should buy. */
export async function forgetEmptyList(): Promise<void> {
  if (held.services?.some(works)) return
  held.services = null
  const copy = await snapGet<ServiceList>('/services')
  if (!copy?.v.services.some(works)) await offDel('kv', ck('/services'))
}
