export interface CaptureSource {
  /** `screen:N:0`, or `window:N:0` with the system's number of the window. */
  id: string
  /** A window's title. */
  name: string
  /** Null for a window. */
  displayId: string | null
}

/** Returns whether the request goes on to the browser's picker. A handler that fails refuses. */
export type ScreenCaptureHandler = () => boolean | Promise<boolean>

export interface ShellCapture {
  /** The screens, then, with `window-sources`, the windows that are not minimised, the topmost first. */
  listSources(): Promise<CaptureSource[]>
}
