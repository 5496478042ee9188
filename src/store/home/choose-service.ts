// Which of the user's services the home's switch acts on.
import { deviceMemory } from '../../core/device'
import { hasEnded, isAlive, isDead, renewsKey, type Service, type ServiceLive } from '../records'

/** Old answers don't say how much is left. */
const hasVolume = ({ gb, gb_left }: Service): boolean => !gb || gb_left === undefined || gb_left > 0

/** Its end has passed on this phone alone: the server would have renewed it, or called it ended. In a shutdown nobody hears which before the tunnel is up. */
export const mayGoOn = (service: Service): boolean =>
  service.status === 'active' && (service.auto_renew ?? !!deviceMemory.get(renewsKey(service.id))) && hasEnded(service)

/** Nothing connects with it until it is renewed. */
export const isOver = (service: Service, live: ServiceLive | null | undefined): boolean =>
  isDead(service, live) && !mayGoOn(service)

/** Somebody who owns one like this needs no other. */
export const works = (service: Service): boolean => mayGoOn(service) || (isAlive(service) && hasVolume(service))

/**
 * The service that was picked by hand, else the one it acts on already, else the newest that can be used; 0 without any service.
 * The list has the newest first. One that can't be used is chosen only where none can.
 */
export function chooseService(services: readonly Service[], acting: number, picked = 0): number {
  const place = services.findIndex(({ id, status }) => id === picked && status === 'active')
  // What is used up makes room for the one that was bought since.
  const isReplaced =
    place >= 0 && !hasVolume(services[place]!) && services.slice(0, place).some(one => isAlive(one) && hasVolume(one))
  const wanted = place >= 0 && !isReplaced ? picked : acting
  const usable = services.filter(service => isAlive(service) || mayGoOn(service))
  const open = usable.length ? usable : services
  return (open.find(({ id }) => id === wanted) ?? open.find(isAlive) ?? open[0])?.id ?? 0
}
