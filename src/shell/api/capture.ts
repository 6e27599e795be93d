import type { Listenable } from '@shared/events'
import type { Size } from '@shared/geometry'
import type { Bitmap } from './desktop'

export interface CaptureSource {
  /** `screen:N:0`, or `window:N:0` with the system's number of the window. */
  id: string
  /** A window's title. */
  name: string
  /** Null for a window. */
  displayId: string | null
}

export interface ScreenCaptureRequest {
  /** Whether the page also wants what the computer plays. The browser gives that only with a screen. */
  hasSound: boolean
}

/** Returns what the page gets; null refuses the request, and so does a handler that fails. */
export type ScreenCaptureHandler = (
  request: ScreenCaptureRequest,
) => CaptureSource | null | Promise<CaptureSource | null>

export type CaptureWindowState = 'visible' | 'minimised' | 'gone'

/** Shows the person what is recorded. It is drawn only while its window can be seen. */
export interface CaptureBorder extends Listenable<{ 'window-state': [state: CaptureWindowState] }> {
  remove(): void
}

export interface ShellCapture {
  /**
   * The screens, then, with `window-sources`, the windows that are not minimised, the topmost first. On some systems
   * those take a second.
   */
  listSources(options?: { withWindows: boolean }): Promise<CaptureSource[]>
  /** Pictures of these sources, each as large as fits. One that the system does not give is null. */
  takeThumbnails(sources: CaptureSource[], largest: Size): Promise<(Bitmap | null)[]>
  /** Above all windows, and clicks go through it. Null without `window-sources`. */
  showBorder(source: CaptureSource, rgb: number): CaptureBorder | null
}
