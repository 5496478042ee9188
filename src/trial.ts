// Handles for journeys in a real browser; only a trial build has them.
import { app } from './core/app'
import { enterChatArea, enterShopArea, switchTab } from './core/frame/dock'
import { closeTopLayer } from './core/frame/layers'
import { NAV } from './core/frame/nav-stack'
import { NUDGE } from './core/frame/startup-cards'
import { changelogPopup } from './core/frame/whats-new'
import { S } from './core/state'
import { showCtx } from './core/ui/menu'
import { askConfirm, uiConfirm } from './core/ui/questions'
import { closeSheet, sheet } from './core/ui/sheet'
import { toast } from './core/ui/toast'

Object.assign(globalThis, {
  vesk: {
    app,
    S,
    NAV,
    NUDGE,
    sheet,
    closeSheet,
    toast,
    uiConfirm,
    askConfirm,
    showCtx,
    switchTab,
    enterChatArea,
    enterShopArea,
    closeTopLayer,
    changelogPopup,
  },
})
