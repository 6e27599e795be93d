import type { Rectangle, Size } from '@shared/geometry'
import type { Bitmap, CaptureBorder, CaptureSource, Display } from '../api'

export interface ListedWindow {
  id: number
  title: string
}

/** A window by its number, or a part of the screen, in the system's own units: points on macOS, elsewhere pixels. */
export type CaptureTarget = { window: number } | { area: Rectangle }

/** The place of a screen may change. */
export type BorderTarget = { window: number } | { getArea(): Rectangle }

/** How a system knows the windows of all programs. */
export interface SystemWindows {
  /** The windows that can be seen, the topmost first. */
  listWindows(): Promise<ListedWindow[]>
  takeThumbnails(targets: CaptureTarget[], largest: Size): Promise<(Bitmap | null)[]>
  showBorder(target: BorderTarget, rgb: number): CaptureBorder
  /**
   * Until the returned function is called, the browser picks this window by itself, or the only screen for null.
   * Rejects when the window has gone. Absent where other programs' titles cannot be changed.
   */
  markForCapture?(window: number | null): Promise<() => Promise<unknown>>
  /** Hides the browser's bar that tells of a capture: it would be in the picture. The capture goes on. */
  hideSharingBar?(captureBegins: Promise<unknown>): Promise<void>
}

/** `window:ID` or `area:X,Y,WIDTH,HEIGHT`, for programs. */
export function describeTarget(target: CaptureTarget): string {
  if ('window' in target) return `window:${target.window}`
  const { x, y, width, height } = target.area
  return `area:${[x, y, width, height]}`
}

export function toCaptureSources(displays: Display[], windows: ListedWindow[]): CaptureSource[] {
  return [
    ...displays.map(({ id }, index) => ({ id: `screen:${index}:0`, name: `Screen ${index + 1}`, displayId: id })),
    ...windows.map(({ id, title }) => ({ id: `window:${id}:0`, name: title, displayId: null })),
  ]
}
