// The one control of the shop's home: a globe that does what the moment calls for.
import { app } from '../../core/app'
import { deviceMemory } from '../../core/device'
import { $ } from '../../core/dom'
import { wordsOf } from '../../core/failures'
import { switchTab } from '../../core/frame/dock'
import { maybeAskNotif } from '../../core/frame/notif-gate'
import { fill } from '../../core/markup'
import { swr, whileSilent } from '../../core/net/copies'
import { onNet } from '../../core/net/status'
import { once } from '../../core/once'
import { S } from '../../core/state'
import { busyButton } from '../../core/ui/busy'
import { copyTextLater } from '../../core/ui/clipboard'
import { isHasty } from '../../core/ui/double-taps'
import { toast } from '../../core/ui/toast'
import { connectLinks, keepLinks, ServiceEnded } from './connect-links'
import { shop } from '../late-shop'
import { isDead, isGone, readCatalog, readService, readTestAccount, type ServiceList } from '../records'
import { paint, paintPill, switchHtml } from './switch-face'
import {
  activeService,
  CHECKING,
  choose,
  decide,
  endTunnel,
  hasEngine,
  held,
  liveFigures,
  noteRun,
  tunnel,
  type Tunnel,
} from './switch-state'

const CHOICE = 'vesk_svc'
const ASKED_FOR_NOTICES = 'notif_before_connect'
const TICK_MS = 1000
const TICKS_TO_RELOAD = 60
const TICKS_TO_ASK = 20
const FROZEN_AFTER_MS = 3000
const COPIED_ENDS_MS = 4200

let host: HTMLElement | null = null
const onScreen = (): boolean => !!host?.isConnected

function repaint(now?: Tunnel): void {
  decide()
  if (!onScreen()) return
  paintPill(host!)
  paint(host!, now)
}

/** Hangs the switch into the home screen. */
function mount(view: HTMLElement): void {
  host = $('.home-switch', view)
  if (!host) return
  fill(host, switchHtml())
  let tappedAt = -Infinity
  host.onclick = ({ target, detail, timeStamp }) => {
    // A double tap is one wish: its second half would undo the first. Phones' browsers count each tap as a first one; a key's has no `detail`.
    const isSecond = detail > 1 || (detail && isHasty(tappedAt, timeStamp))
    if (detail) tappedAt = timeStamp
    if (isSecond) return
    const button = (target as Element).closest<HTMLButtonElement>('[data-do]')
    if (button) DOES[button.dataset.do!]!(button)
  }
  wireSplit(host)
  follow()
  once('home switch', keepUp)
  repaint()
  void refresh()
}

const DOES: Record<string, (button: HTMLButtonElement) => void> = {
  tap: () => void tap(),
  services: () => void openSheet(),
  retry: () => void refresh(),
  store: () => switchTab('store'),
  configs: toConfigs,
  renew: button => {
    const service = activeService()
    if (service)
      void busyButton(button, '', () => app.renewSheet(service.id, service.service_type ?? 'regular', service))
    else switchTab('store')
  },
}

function wireSplit(root: HTMLElement): void {
  const box = $<HTMLInputElement>('.split input', root)!
  box.checked = app.VPN.splitIran() ?? true
  box.onchange = () => {
    app.VPN.setSplit(box.checked)
    toast(box.checked ? 'سایت‌های ایرانی مستقیم باز می‌شوند، بدون VPN' : 'همهٔ سایت‌ها از VPN رد می‌شوند')
  }
}

let stopFollowing = (): void => {
  /* nothing followed yet */
}

/** Follows the tunnel while the switch is on screen, and its figures while it carries traffic. */
function follow(): void {
  stopFollowing()
  const engine = hasEngine()
  const stopWatching = engine
    ? app.VPN!.watch(now => {
        if (onScreen()) repaint(now)
      })
    : () => {
        /* none yet */
      }
  let connected = 0
  let searching = 0
  const ticker = setInterval(() => {
    if (!onScreen()) return stopFollowing()
    // A shell's engine may show up late.
    if (!engine && hasEngine()) return follow()
    // Servers fall silent for one phone when its service has ended.
    searching = /searching|weak/.test(tunnel()?.phase ?? '') ? searching + 1 : 0
    if (searching % TICKS_TO_ASK === 1) void loadCard()
    if (held.state === 'connected' && ++connected % TICKS_TO_RELOAD === 0) void loadLive()
  }, TICK_MS)
  stopFollowing = () => {
    clearInterval(ticker)
    stopWatching()
  }
}

/** What happens around the page, for its whole life. */
function keepUp(): void {
  let hiddenAt = 0
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      hiddenAt = Date.now()
      return
    }
    if (!onScreen()) return
    if (hiddenAt && Date.now() - hiddenAt > FROZEN_AFTER_MS) {
      thaw(host!)
      // A service may have been renewed by itself since: its owner isn't sent to buy another.
      void refresh()
    }
    hiddenAt = 0
    repaint()
  })
  onNet(offline => {
    if (!offline && onScreen()) void refresh()
  })
}

/** A web view back from the background may leave animations frozen: they start anew. */
function thaw(root: HTMLElement): void {
  root.classList.add('still')
  requestAnimationFrame(() => requestAnimationFrame(() => root.classList.remove('still')))
}

/** The device's copy first, so that nobody waits for a silent server to see the own services. */
async function refresh(): Promise<void> {
  if (S.guest) return repaint()
  decide()
  const { owner } = held
  let measured = 0
  try {
    await swr<ServiceList>('/services', ({ services }, { stale, at }) => {
      // Another page may have read a newer list.
      if (held.owner !== owner || (stale && held.services && at <= held.at)) return
      held.at = at
      // What was paid back can't be renewed: its owner needs a new one.
      held.services = services.filter(({ status }) => status !== 'refunded')
      held.unread = false
      held.activeId = choose(held.services, 0, Number(deviceMemory.get(CHOICE)))
      repaint()
      if (held.activeId && held.activeId !== measured) void loadCard()
      measured = held.activeId
      if (!stale) void keepLinks(held.services.filter(({ id }) => id !== measured))
      if (!tappedEarly) return
      tappedEarly = false
      if (onScreen()) void tap()
    })
  } catch {
    // What was known still is.
    held.unread = true
    repaint()
  }
  void loadCheapest()
  // The store then begins with the free test.
  if (held.state === 'empty' && !S.testInfo)
    readTestAccount().catch(() => {
      /* it asks itself */
    })
}

/** What is left, and what the renewal costs that the card then calls for: its sums come with their room. */
async function loadCard(): Promise<void> {
  await loadLive()
  const service = activeService()
  if (!service || !onScreen() || !$('.is-low', host!)) return
  try {
    held.renewal = { id: service.id, price: await (await shop.load()).renewalCost(service) }
    repaint()
  } catch {
    /* the button does without */
  }
}

async function loadLive(): Promise<void> {
  const id = held.activeId
  const { owner } = held
  if (!id) return
  // A silent server holds back only the figures, not what the service's own record says.
  let isOut = false
  const answer = await whileSilent(
    readService(id).catch((failure: unknown) => {
      isOut = isGone(failure)
      return null
    }),
    () => {
      if (held.activeId !== id || held.owner !== owner || held.live?.id === id) return
      held.live = { id, figures: null }
      repaint()
    },
  )
  // Another service was picked meanwhile, or another account.
  if (held.activeId !== id || held.owner !== owner) return
  if (isOut || answer?.service?.status === 'refunded') {
    held.services = held.services!.filter(service => service.id !== id)
    repaint()
    return loadLive()
  }
  const known = held.live?.id === id ? held.live.figures : null
  held.live = { id, figures: answer ? answer.live : known }
  if (answer?.service && held.services)
    held.services = held.services.map(service => (service.id === id ? { ...service, ...answer.service, id } : service))
  repaint()
}

/** For the line that says from which price there are services; looked up once. */
async function loadCheapest(): Promise<void> {
  if (S.cheapestPlan !== undefined) return
  S.cheapestPlan = null
  try {
    const {
      d: { plans },
    } = await readCatalog()
    const prices = plans.filter(({ active, price }) => active !== 0 && price > 0).map(({ price }) => price)
    if (!prices.length) return
    S.cheapestPlan = Math.min(...prices)
    if (onScreen()) paint(host!)
  } catch {
    /* the card does without the line */
  }
}

/** Makes the switch act on another service. */
async function select(id: number): Promise<void> {
  if (id === held.activeId || !held.services?.some(service => service.id === id)) return
  // Two tunnels are never up at once.
  if (tunnel()?.state) endTunnel()
  held.activeId = id
  deviceMemory.set(CHOICE, String(id))
  repaint()
  await loadCard()
}

/** Opens the page of services. A service that has ended is only listed there under "all". */
function toConfigs(): void {
  if (held.state === 'exhausted') S.cfgFilter = 'all'
  switchTab('myconfigs')
}

function openSheet(): Promise<void> {
  return shop.task('servicesSheet')(id => void select(id))
}

/** However often it was tapped before the services were known, that is one wish, and done as soon as they are. */
let tappedEarly = false

async function tap(): Promise<void> {
  // While a free test is being looked for, only people without a service have to wait.
  if (held.fetching && (held.fetching !== CHECKING || held.state === 'empty')) return
  if (held.state === 'guest') return app.authSheet('account', () => void shop.task('connectNewcomer')(refresh, repaint))
  if (held.state === 'exhausted' && activeService()?.status === 'disabled') return toConfigs()
  if (held.state === 'empty' || held.state === 'exhausted') return switchTab('store')
  if (held.state === 'connecting' || tunnel()?.state) {
    endTunnel()
    const service = activeService()
    // What the tunnel has used up makes room for the one that was bought since.
    if (service && isDead(service, liveFigures())) held.activeId = 0
    repaint()
    return service?.id === held.activeId ? undefined : loadCard()
  }
  if (!held.services) {
    tappedEarly = true
    await refresh()
    tappedEarly = false
    return
  }
  const service = activeService()
  if (!service) return switchTab('store')
  return hasEngine() ? connect(service.id, service.note) : copyConfig(service.id)
}

async function connect(serviceId: number, name = ''): Promise<void> {
  noteRun(serviceId)
  if (!deviceMemory.get(ASKED_FOR_NOTICES)) {
    deviceMemory.set(ASKED_FOR_NOTICES, '1')
    maybeAskNotif().catch(() => {
      /* the tunnel does without notices */
    })
  }
  try {
    await app.VPN!.connect(() => connectLinks(serviceId), name, undefined, { serviceId })
  } catch (failure) {
    const words = wordsOf(failure, 'اتصال ناموفق')
    repaint()
    if (!words) return
    if (failure instanceof ServiceEnded) {
      // The globe may act on another service by now, and that one hasn't failed.
      endTunnel()
      return tellEnd(words)
    }
    // Whoever went on to something else isn't interrupted by a sheet.
    if (onScreen()) void app.vpnErrorSheet(words)
    else toast(app.vpnReason(words))
  }
}

/** The service had ended without this page's knowing: now the globe says so too. */
function tellEnd(words: string): void {
  toast(words)
  void refresh()
}

/** Hands over the link for an outside VPN app. */
async function copyConfig(id: number): Promise<void> {
  held.fetching = 'link'
  repaint()
  try {
    const link = connectLinks(id).then(
      ({ sub_url, links }) => sub_url || links[0] || Promise.reject(new Error('no link')),
    )
    // Begun within the tap: some phones grant the clipboard only then.
    const copied = await copyTextLater(link)
    const address = await link
    held.copiedAt = copied ? Date.now() : 0
    repaint()
    if (copied)
      setTimeout(() => {
        held.copiedAt = 0
        repaint()
      }, COPIED_ENDS_MS)
    if (onScreen()) void app.connectAppsSheet(address, { copied })
  } catch (failure) {
    if (failure instanceof ServiceEnded) tellEnd(failure.message)
    else toast('لینک اتصال این سرویس در دسترس نیست')
  } finally {
    held.fetching = ''
    repaint()
  }
}

export const HOME = {
  mount,
  refresh,
  openSheet,
  liveFor: connectLinks,
  get state(): typeof held.state {
    return held.state
  },
}
