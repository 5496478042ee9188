// A tool as it is found and opened, from a tile, a row of the search or an alert.
import { wordsOf } from '../../core/failures'
import { html, type Markup } from '../../core/markup'
import { I, iconOf, SET_IC } from '../../core/ui/icons'
import { toast } from '../../core/ui/toast'
import { hasTool, openTool } from '../kit'
import type { AdminHome, LiveState } from './live'
import { ADM_TOOL_ALIAS, ADMIN_TOOLS, type AdminTool } from './tools'

export function admIcon(key: string): Markup | undefined {
  return iconOf(key, SET_IC, I)
}

export function admToolOn(tool?: AdminTool): boolean {
  return !!tool && hasTool(tool.fn)
}

export function admTool(id: string): AdminTool | undefined {
  const named = Object.hasOwn(ADM_TOOL_ALIAS, id) ? ADM_TOOL_ALIAS[id] : id
  const tool = ADMIN_TOOLS.find(one => one.id === named)
  return admToolOn(tool) ? tool : undefined
}

/** Dims what was tapped until its sheet has opened; another tap on it does nothing meanwhile. */
export async function admBusy(tapped: Element, open: () => unknown): Promise<void> {
  if (tapped.getAttribute('aria-busy') === 'true') return
  tapped.setAttribute('aria-busy', 'true')
  try {
    await open()
  } catch (failure) {
    const why = wordsOf(failure, '')
    toast(why ? `باز نشد: ${why}` : 'باز نشد — دوباره بزن')
  } finally {
    tapped.removeAttribute('aria-busy')
  }
}

export async function admOpenTool(id: string, tapped: Element): Promise<void> {
  const tool = admTool(id)
  if (tool) await admBusy(tapped, () => (tool.open ? tool.open() : openTool(tool.fn)))
}

export function admLiveOf({ live }: AdminTool, home?: AdminHome): LiveState {
  if (!live || !home) return {}
  try {
    return live(home.needs ?? {}, home.state ?? {})
  } catch {
    return {} /* the row does without */
  }
}

export function admRowHtml(tool: AdminTool, home?: AdminHome): Markup {
  const { sub, end } = admLiveOf(tool, home)
  return html`
    <button type="button" class="row adm-tool" data-tool="${tool.id}" data-opens="${tool.id}">
      <span class="mark-box">${admIcon(tool.ic)}</span>
      <span class="row-body">
        <span class="row-title">${tool.t}</span>
        <span class="row-line">${sub || tool.sub}</span>
      </span>
      ${end} ${SET_IC.chev}
    </button>
  `
}
