// What the home's switch knows, and the one meaning that follows from it.
import { app, type App } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { S } from '../../core/state'
import { chooseService, isOver } from './choose-service'
import type { Service, ServiceLive } from '../records'

export type SwitchState = 'guest' | 'empty' | 'exhausted' | 'idle' | 'connecting' | 'connected'
export type Tunnel = ReturnType<NonNullable<App['VPN']>['read']>

const blank = {
  /** Set by `decide` alone. */
  state: 'idle' as SwitchState,
  /** In the server's order; null while nobody knows. */
  services: null as Service[] | null,
  /** When the server said so, by its clock. */
  at: 0,
  /** Neither the server nor this device had the list. */
  unread: false,
  activeId: 0,
  /** The newest figures and whose they are; null when that service's could not be read. */
  live: null as { id: number; figures: ServiceLive | null } | null,
  /** What renewing a service costs today, in Toman; null for what isn't sold again. */
  renewal: null as { id: number; price: number | null } | null,
  copiedAt: 0,
  /** A link is on its way to the clipboard, or a test account is being made: in words, for who has no service yet. */
  fetching: '',
}

/** Where the device keeps whose tunnel runs, as "service/account": a page that was ended meanwhile finds it running, but not whose it is. */
const RUNS = 'vesk_svc_runs'

/** What a newcomer reads while it is open whether a free test account waits. */
export const CHECKING = 'سرویس‌هایت بررسی می‌شود'

/** Outlives the screen: the home opens with what was last known. */
export const held = { ...blank, owner: 0 }

export function tunnel(): Tunnel | undefined {
  return app.VPN.read()
}
/** Without one, in every browser, the switch hands over the link for an outside VPN app. */
export function hasEngine(): boolean {
  return !!app.VPN.supported()
}

/** The service that the switch acts on. */
export function activeService(): Service | undefined {
  return held.services?.find(service => service.id === held.activeId)
}

export function noteRun(serviceId: number): void {
  deviceMemory.set(RUNS, `${serviceId}/${S.me!.id}`)
}
/** Whose tunnel runs; undefined without one, or where nobody knows. */
function run(): { id: number; owner?: number } | undefined {
  const [id, owner] = (deviceMemory.get(RUNS) ?? '').split('/').map(Number)
  return id && tunnel()?.state ? { id, owner } : undefined
}

/** It takes a moment to go down, and is nobody's until then. */
export function endTunnel(): void {
  deviceMemory.del(RUNS)
  app.VPN.disconnect()
}
/** The service's links are dead from now on: a tunnel over them leads nowhere, and would keep the phone's network. */
export function endTunnelOf(id: number): void {
  if (held.activeId === id && tunnel()?.state) endTunnel()
}

/** A running tunnel outlives its service, which was paid back or deleted since, and a change of account: its service is another one's then. */
export function strayTunnel(): 'gone' | 'elsewhere' | undefined {
  const runs = run()
  if (!runs || !held.services || held.services.some(({ id }) => id === runs.id)) return undefined
  return runs.owner === held.owner ? 'gone' : 'elsewhere'
}

/** A running tunnel keeps its service, also when that has ended or a newer one was bought. */
export function choose(services: readonly Service[], acting: number, picked?: number): number {
  const runs = tunnel()?.state ? (run()?.id ?? held.activeId) : 0
  return services.some(({ id }) => id === runs) ? runs : chooseService(services, acting, picked)
}

/** Undefined while they are on their way, null when they could not be had. */
export function liveFigures(): ServiceLive | null | undefined {
  return held.live?.id === held.activeId ? held.live.figures : undefined
}

export function decide(): void {
  const me = S.me?.id ?? 0
  if (held.owner !== me) Object.assign(held, blank, { owner: me })
  const otherwise = S.guest ? 'guest' : meaning()
  // A tunnel outlives the login and the service that it began with, and must never be without its way out.
  const look = app.vpnLook(tunnel()?.phase ?? '')
  held.state = look === 'idle' ? otherwise : look
}

function meaning(): SwitchState {
  if (!held.services) return 'idle'
  held.activeId = choose(held.services, held.activeId)
  const service = activeService()
  if (!service) return 'empty'
  return isOver(service, liveFigures()) ? 'exhausted' : 'idle'
}
