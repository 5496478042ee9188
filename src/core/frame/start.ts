// Turns a booted page into the running app. It may run again on the same page, after a sign-in that replaced the guest.
import { tell } from '../announce'
import { app } from '../app'
import { appRoot } from '../dom'
import { html, nodes } from '../markup'
import { sayWhySignedOut } from '../net/ended-session'
import { isOffline } from '../net/status'
import { once } from '../once'
import { S, signedIn } from '../state'
import { startAvatarDecorator } from '../ui/avatar'
import { keepPlace } from '../ui/lost-focus'
import { initBackButton } from './back'
import { followNet, renderOfflineBar } from './bars'
import { enterShopArea, renderNav } from './dock'
import { wireDockHiding } from './keyboard'
import { closeTopLayer } from './layers'
import { followLink, restoreInvite } from './links'
import { NAV } from './nav-stack'
import { followOtherTabs } from './other-tabs'
import { openOwnLinks, takeShellLink } from './own-links'
import { takePageFiles } from './page-files'
import { rePush } from './push'
import { takeShared } from './share-in'
import { followStartParameters } from './start-parameters'

export function startApp(): void {
  // Before any chat is drawn: a secret chat's messages never go the ordinary way.
  inBackground('secret chats', app.loadSecretChats())
  tell('onStart')
  once('offline strip', followNet)
  void renderOfflineBar(isOffline())
  inBackground('lasting storage', navigator.storage?.persist?.())
  app.connectSocket()

  buildFrame()
  document.onkeydown = event => {
    if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing && closeTopLayer())
      event.preventDefault()
  }
  once('dock hiding', wireDockHiding)
  once('lost focus', keepPlace)
  startAvatarDecorator()
  once('back', initBackButton)

  S.area = 'shop'
  renderNav()
  enterShopArea()
  // The first screen has nothing before it.
  NAV.stack = []

  inBackground('uploads', resumeUploads())
  followStartParameters()
  sayWhySignedOut()
  if (signedIn()) {
    rePush()
    inBackground('contacts', app.refreshContacts())
  }
  once('other tabs', followOtherTabs)
  once('page files', takePageFiles)
  once('read on return', () => addEventListener('focus', () => app.readOnReturn()))

  restoreInvite()
  void followLink()
  once('links', () => {
    addEventListener('hashchange', () => void followLink())
    addEventListener('vesk:link', takeShellLink)
    addEventListener('vesk:share', () => void takeShared())
    openOwnLinks()
  })
  takeShellLink()
  setTimeout(() => void takeShared(), 400)
}

function buildFrame(): void {
  appRoot.replaceChildren(
    nodes(html`
      <div class="side">
        <div id="annBar"></div>
        <main id="mainView" class="view"></main>
        <nav id="nav" class="bottomnav" aria-label="بخش‌ها"></nav>
      </div>
      <section id="chatView" tabindex="-1"></section>
    `),
  )
}

/** What a killed app left half-sent belongs to chats, so these come first; a silent server's list would come too late. */
export async function resumeUploads(): Promise<void> {
  await Promise.allSettled([app.chatsKnown()])
  await app.resumeUploadJobs()
}

function inBackground(name: string, work: Promise<unknown> | undefined): void {
  work?.catch(reason => console.warn(`[start] ${name}`, reason))
}
