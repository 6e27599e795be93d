import type { Listenable } from '@shared/events'
import type { Point, Rectangle, Size } from '@shared/geometry'
import type { Cancellable } from './app'
import type { ShellPage } from './pages'

export type WindowContent =
  /** A file below the application folder, such as `pages/index.html`. `hash` is written without the `#`. */
  | { file: string; hash?: string; query?: Record<string, string> }
  /** A foreign site. It never gets the bridge or our storage. */
  | { url: string }

export interface WindowOptions {
  content: WindowContent
  /** Gives the page the bridge script. */
  bridge?: boolean
  /** A size alone is centred on the parent, or on the primary display. */
  bounds: Rectangle | Size
  minSize?: Size
  hidden?: boolean
  /** The window then moves by any element marked `data-window-drag`, except controls and `data-window-drag="false"`. */
  frameless?: boolean
  alwaysOnTop?: boolean
  resizable?: boolean
  skipTaskbar?: boolean
  /**
   * Floats over everything on every desktop, also over a program in full screen, and stands in no list of windows. It
   * takes the mouse and never the keyboard. Its corners are cut round, by 16 px. Ask `supports('overlays')`.
   */
  overlay?: boolean
  parent?: ShellWindow
}

export interface WindowEvents {
  /** The first page has loaded and can be seen without a flash. */
  'ready-to-show': []
  show: []
  hide: []
  /** By the person or by `close()`. When it is cancelled the window and its page live on. */
  close: [event: Cancellable]
  closed: []
  resize: []
  move: []
  minimize: []
  restore: []
  maximize: []
  unmaximize: []
  'enter-full-screen': []
  'leave-full-screen': []
  'enter-html-full-screen': []
  'leave-html-full-screen': []
  /** `browser-backward` or `browser-forward`, from the keys of a mouse or keyboard. */
  'app-command': [command: string]
  /** The mouse has come over the window's page, or has left it. */
  'pointer-over': [isOver: boolean]
  /** Never fired by the real shell: the browser keeps the gestures of a touchpad to itself. */
  swipe: [direction: 'left' | 'right' | 'up' | 'down']
}

/**
 * Usable from the moment it is made: commands are carried out in order once the system's window exists,
 * and getters return the last known state. After `closed`, commands do nothing.
 */
export interface ShellWindow extends Listenable<WindowEvents> {
  readonly id: number
  readonly page: ShellPage
  show(): void
  /** The page works on at full speed. Minimises where `hide` is not supported. */
  hide(): void
  focus(): void
  minimize(): void
  maximize(): void
  unmaximize(): void
  restore(): void
  setFullScreen(on: boolean): void
  setAlwaysOnTop(on: boolean): void
  /** From 0 to 1, of the whole window. Without a compositor it stays opaque. */
  setOpacity(opacity: number): void
  setBounds(bounds: Rectangle): void
  close(): void
  openDevTools(): void
  /** Closes without the `close` event. */
  destroy(): void
  isDestroyed(): boolean
  isVisible(): boolean
  isMinimized(): boolean
  isMaximized(): boolean
  isFullScreen(): boolean
  getBounds(): Rectangle
  /** The bounds it has when neither maximised nor full screen. */
  getNormalBounds(): Rectangle
}

export interface ShellWindows extends Listenable<{ created: [window: ShellWindow] }> {
  create(options: WindowOptions): ShellWindow
  all(): ShellWindow[]
  /** The window whose page gets the next key. A page that has painted nothing gets none. */
  focused(): ShellWindow | null
}

export interface Display {
  id: string
  bounds: Rectangle
  workArea: Rectangle
}

export interface ShellDisplays extends Listenable<{ changed: [] }> {
  /** Never empty: without a screen there is one made-up display. */
  all(): Display[]
  primary(): Display
  nearest(point: Point): Display
  matching(bounds: Rectangle): Display
  /** From the units in which windows are placed to the screen's own pixels. */
  toPixels(bounds: Rectangle): Rectangle
}
