import type { Listenable, Unsubscribe } from '@shared/events'
import type { Point, Size } from '@shared/geometry'
import type { ShellFeature } from '../api'

export interface Appearance {
  position: Point
  isFrameless: boolean
  isOnTop: boolean
  skipsTaskbar: boolean
  isMaximized: boolean
  isFullScreen: boolean
  /** Then the window manager does not have it, so all the rest but the place is without effect. */
  isOverlay?: boolean
  parent: SystemWindow | null
}

/** What the system can do with a browser window and the browser cannot. It starts hidden. Sizes are pixels. */
export interface SystemWindow extends Listenable<{ changed: [] }> {
  readonly id: number
  readonly dispose: Unsubscribe
  show(appearance: Appearance): Promise<void>
  hide(): Promise<void>
  activate(): void
  /** Whether key presses go to this window. */
  hasInputFocus(): Promise<boolean>
  setOnTop(on: boolean): void
  setOpacity(opacity: number): void
  limitSize(minimum: Size | undefined, maximum: Size | undefined): Promise<void>
}

/** Finds the browser's new windows for us. */
export interface WindowCatcher {
  /** Of those that belong to windows. */
  readonly features: readonly ShellFeature[]
  /** Runs `open` and returns the window that it opens; null if none appears. `name` is in the window's address. */
  catchWindow(name: string, open: () => Promise<void>): Promise<SystemWindow | null>
}
