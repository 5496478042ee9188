// One search over tools, people and services.
export function admSearch(_words: string): void { /* written next */ }
export function admPaneClick(_event: Event, _view: HTMLElement): void { /* written next */ }
