/** The settings of this computer, shared by every account. Without an open connection they read as absent. */
import type { SettingKey, SettingValue, StoredSettings } from '@shared/settings'
import { type Db, execute, selectAll, selectValue } from './statements'

let connection: Db | null = null

/** Called whenever the database is opened. */
export function initDesktopSettings(db: Db): void {
  connection = db
}

export function getSetting(key: SettingKey): string | null {
  return connection?.open ? readSetting(connection, key) : null
}

/** Returns whether it was stored. It notifies no window: for that, use `changeSetting`. */
export function setSetting<Key extends SettingKey>(key: Key, value: SettingValue<Key>): boolean {
  if (!connection?.open) return false
  writeSetting(connection, key, value)
  return true
}

export function deleteSetting(key: SettingKey): void {
  if (connection?.open) execute(connection, 'DELETE FROM desktop_settings WHERE key = ?', key)
}

export function getAllSettings(): StoredSettings {
  if (!connection?.open) return {}
  const rows = selectAll<{ key: string; value: string }>(connection, 'SELECT key, value FROM desktop_settings')
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]))
}

export function readSetting(db: Db, key: SettingKey): string | null {
  return selectValue(db, 'SELECT value FROM desktop_settings WHERE key = ?', key)
}

export function writeSetting<Key extends SettingKey>(db: Db, key: Key, value: SettingValue<Key>): void {
  const sql = 'INSERT OR REPLACE INTO desktop_settings (key, value, updated_at) VALUES (?, ?, ?)'
  execute(db, sql, key, value, Date.now())
}

/** Returns null when the setting is missing or is not a whole number. */
export function getWholeNumberSetting(key: SettingKey): number | null {
  const text = getSetting(key)
  return text && /^\d{1,15}$/.test(text) ? Number(text) : null
}
