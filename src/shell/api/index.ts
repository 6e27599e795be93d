/** The desktop shell as the main process sees it: this interface, and nothing else of `shell/`. */
import type { ShellApp } from './app'
import type { ShellDesktop } from './desktop'
import type { ShellDialogs } from './dialogs'
import type { ShellPages } from './pages'
import type { ShellDisplays, ShellWindows } from './windows'

export type * from './app'
export type * from './desktop'
export type * from './dialogs'
export type * from './pages'
export type * from './windows'

/** What some systems cannot do. Calling such an operation anyway does the nearest harmless thing. */
export type ShellFeature =
  | 'frameless'
  | 'hide'
  | 'always-on-top'
  | 'tray'
  | 'notifications'
  | 'global-shortcuts'
  | 'secrets'
  | 'menu-bar'
  | 'dock'

export interface Shell extends ShellDesktop {
  readonly app: ShellApp
  readonly windows: ShellWindows
  readonly pages: ShellPages
  readonly displays: ShellDisplays
  readonly dialogs: ShellDialogs
  /** Known once `app.start` has resolved. A tray host or a keyring may come and go later. */
  supports(feature: ShellFeature): boolean
}
