// Plays the Android shell for a page in a browser. Loaded before the app, and never part of what people install.
import type { PhonePlugins, ShellBridge } from '../src/core/shell'
import { addressBook, contactControls, Contacts } from './address-book'
import { App, Haptics, lifeControls, lifeMembers } from './app-life'
import { callControls, callMembers } from './call-service'
import { notificationControls, notificationMembers, Push } from './notifications'
import { calls, recorded } from './record'
import { savingControls, savingMembers } from './saved-files'
import { tunnelControls, tunnelMembers } from './tunnel'
import { fileAddress, wayInControls, wayInMembers } from './ways-in'

const members: ShellBridge = {
  ...lifeMembers,
  ...notificationMembers,
  ...wayInMembers,
  ...savingMembers,
  ...tunnelMembers,
  ...callMembers,
}

const plugins: PhonePlugins = {
  Push: recorded(Push, 'Push.'),
  App: recorded(App, 'App.'),
  Haptics: recorded(Haptics, 'Haptics.'),
  Contacts: recorded(Contacts, 'Contacts.'),
}

/** What tests and trials do to the phone. */
const shellSim = {
  calls,
  addressBook,
  ...contactControls,
  ...lifeControls,
  ...notificationControls,
  ...wayInControls,
  ...savingControls,
  ...tunnelControls,
  ...callControls,
}
export type ShellSim = typeof shellSim

Object.assign(window, { VeskApp: recorded(members), VeskPhone: { native: true, plugins, fileAddress }, shellSim })
