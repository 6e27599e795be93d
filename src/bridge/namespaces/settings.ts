import { push, removeListener, request } from '../operations'

export interface SettingChange {
  key: string
  value: string
}

const onSettingsChanged = push.registry<[change: SettingChange]>('settings:changed')

export const settings = {
  getAll: request<() => Record<string, string>>('settings:get-all'),
  set: request<(key: string, value: string) => void>('settings:set'),
  applyStartup: request<(openAtLogin: boolean) => void>('settings:apply-startup'),
  onSettingsChanged,
  offSettingsChanged: removeListener(onSettingsChanged),
}
