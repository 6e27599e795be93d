/*
 * Reads and writes the settings, and tells listeners of a change by its key and new value.
 */
import type { SettingKey, StoredSettings } from '@shared/settings'
import { push, removeListener, request } from '../operations'

export interface SettingChange {
  key: SettingKey
  value: string
}

/**
 * A constant of its own, because `offSettingsChanged` has to be built from the same registry that
 * takes the listeners.
 */
const onSettingsChanged = push.registry<[change: SettingChange]>('settings:changed')

export const settings = {
  getAll: request<() => StoredSettings>('settings:get-all'),
  set: request<(key: SettingKey, value: string) => void>('settings:set'),
  applyStartup: request<(openAtLogin: boolean) => void>('settings:apply-startup'),
  onSettingsChanged,
  offSettingsChanged: removeListener(onSettingsChanged),
}
