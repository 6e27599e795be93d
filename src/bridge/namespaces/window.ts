import { push, request } from '../operations'

export type SnapPosition = 'left-half' | 'right-half' | 'left-third' | 'right-third' | 'full' | 'restore'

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
