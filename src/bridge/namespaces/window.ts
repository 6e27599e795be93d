/*
 * Declares the window controls of a page. Most are requests that resolve to the handler's reply;
 * `onMaximizedChange` takes a listener and returns the function that removes it.
 */
import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/window'

/**
 * Derived through type-only imports, so neither zod nor the schema is loaded here at run time.
 */
export type SnapPosition = z.infer<typeof schemas.snapPosition>

export const appWindow = {
  isMaximized: request<() => boolean>('window:is-maximized'),
  onMaximizedChange: push.disposer<[isMaximized: boolean]>('window:maximized-change'),
  resetSize: request<() => boolean>('window:reset-size'),
  setAlwaysOnTop: request<(on: boolean) => void>('window:set-always-on-top'),
  snap: request<(position: SnapPosition) => void>('window:snap'),
  minimize: request<() => void>('window:minimize'),
  toggleMaximize: request<() => void>('window:toggle-maximize'),
  close: request<() => void>('window:close'),
}
