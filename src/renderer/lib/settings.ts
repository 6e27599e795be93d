/** The settings of this computer. Pages read, write and follow them through this module alone. */

import type { SettingChange } from '@bridge/namespaces/settings'
import type { Unsubscribe } from '@shared/events'
import type { SettingKey, SettingValue, StoredSettings } from '@shared/settings'
import { useEffect } from 'react'
import { create } from 'zustand'
import { desktop, logFailure } from './desktop'
import { writeOptimistically } from './optimistic'

interface DesktopSettings {
  values: StoredSettings
  isLoaded: boolean
}

/** This page's mirror of the settings of this computer; the main process tells every window of each change. */
export const useDesktopSettingsStore = create<DesktopSettings>(() => ({ values: {}, isLoaded: false }))

let loading: Promise<void> | undefined

/** Reads the settings once and follows them from then on. Never rejects: unreadable settings are unset ones. */
export function loadDesktopSettings(): Promise<void> {
  loading ??= load()
  return loading
}

async function load(): Promise<void> {
  desktop.settings.onSettingsChanged(({ key, value }) => show(key, value))
  const stored = await readDesktopSettings().catch(logFailure('[Settings] read failed:'))
  useDesktopSettingsStore.setState(({ values }) => ({ values: { ...stored, ...values }, isLoaded: true }))
}

/** Undefined while unknown, and for a setting that is unset or was cleared. */
export function getDesktopSetting(key: SettingKey): string | undefined {
  return useDesktopSettingsStore.getState().values[key] || undefined
}

export function useDesktopSetting(key: SettingKey): string | undefined {
  useEffect(() => void loadDesktopSettings(), [])
  return useDesktopSettingsStore((settings) => settings.values[key] || undefined)
}

/** Bypasses the mirror, for a decision that must tell unreadable settings from unset ones: this rejects. */
export function readDesktopSettings(): Promise<StoredSettings> {
  return desktop.settings.getAll()
}

/** Calls the listener for every write of one setting, by this window or another, also one that repeats its value. */
export function onDesktopSettingChanged(key: SettingKey, listener: (value: string) => void): Unsubscribe {
  const onChange = (change: SettingChange) => {
    if (change.key === key) listener(change.value)
  }
  desktop.settings.onSettingsChanged(onChange)
  return () => desktop.settings.offSettingsChanged(onChange)
}

/** The mirror shows the value at once. Rejects when it was not stored; the mirror then shows the old value again. */
export function setDesktopSetting<Key extends SettingKey>(key: Key, value: SettingValue<Key>): Promise<void> {
  return writeOptimistically<string | undefined, void>({
    value,
    read: () => useDesktopSettingsStore.getState().values[key],
    show: (shown) => show(key, shown),
    save: () => desktop.settings.set(key, value),
  })
}

function show(key: SettingKey, value: string | undefined): void {
  const values: StoredSettings = { ...useDesktopSettingsStore.getState().values }
  if (value === undefined) delete values[key]
  else values[key] = value
  useDesktopSettingsStore.setState({ values })
}
