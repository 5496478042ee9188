// The people of the service.
import { fill, html } from '../../core/markup'
export function renderUsers(pane: HTMLElement): void { fill(pane, html``) }
