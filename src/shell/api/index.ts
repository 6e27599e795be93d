/** The desktop shell as the main process sees it: this interface, and nothing else of `shell/`. */
import type { ShellApp } from './app'
import type { ShellCapture } from './capture'
import type { ShellDesktop } from './desktop'
import type { ShellDialogs } from './dialogs'
import type { ShellPages } from './pages'
import type { ShellDisplays, ShellWindows } from './windows'

export type * from './app'
export type * from './capture'
export type * from './desktop'
export type * from './dialogs'
export type * from './pages'
export type * from './windows'

/** What some systems cannot do. Calling such an operation anyway does the nearest harmless thing. */
export type ShellFeature =
  | 'frameless'
  | 'hide'
  | 'always-on-top'
  | 'overlays'
  | 'tray'
  | 'notifications'
  /** A click on a notification reaches us. */
  | 'notification-clicks'
  | 'global-shortcuts'
  | 'secrets'
  /** `capture.listSources` knows windows, and not only screens. */
  | 'window-sources'
  /**
   * A page gets the source that its capture handler returns. Without this the browser shows its own picker, and the
   * person confirms the source there.
   */
  | 'capture-without-picker'

export interface Shell extends ShellDesktop {
  readonly app: ShellApp
  readonly windows: ShellWindows
  readonly pages: ShellPages
  readonly displays: ShellDisplays
  readonly capture: ShellCapture
  readonly dialogs: ShellDialogs
  /** Known once `app.start` has resolved. A tray host or a keyring may come and go later. */
  supports(feature: ShellFeature): boolean
}
