/** The settings of this computer, shared by every account. Without an open connection they read as absent. */
import { type Db, execute, selectAll, selectValue } from './statements'

let connection: Db | null = null

/** Called whenever the database is opened. */
export function initDesktopSettings(db: Db): void {
  connection = db
}

export function getSetting(key: string): string | null {
  return connection?.open ? readSetting(connection, key) : null
}

/** Returns whether it was stored. It notifies no window: for that, use `changeSetting`. */
export function setSetting(key: string, value: string): boolean {
  if (!connection?.open) return false
  writeSetting(connection, key, value)
  return true
}

export function deleteSetting(key: string): void {
  if (connection?.open) execute(connection, 'DELETE FROM desktop_settings WHERE key = ?', key)
}

export function getAllSettings(): Record<string, string> {
  if (!connection?.open) return {}
  const rows = selectAll<{ key: string; value: string }>(connection, 'SELECT key, value FROM desktop_settings')
  return Object.fromEntries(rows.map(({ key, value }) => [key, value]))
}

export function readSetting(db: Db, key: string): string | null {
  return selectValue(db, 'SELECT value FROM desktop_settings WHERE key = ?', key)
}

export function writeSetting(db: Db, key: string, value: string): void {
  const sql = 'INSERT OR REPLACE INTO desktop_settings (key, value, updated_at) VALUES (?, ?, ?)'
  execute(db, sql, key, value, Date.now())
}

/** Returns null when the setting is missing or is not a whole number. */
export function getWholeNumberSetting(key: string): number | null {
  const text = getSetting(key)
  return text && /^\d{1,15}$/.test(text) ? Number(text) : null
}
