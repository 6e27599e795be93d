import { settings } from '@bridge/namespaces/settings'
import { setSetting } from '@main/database/settings'
import { broadcast } from '@main/window/push'
import { AppError } from '@shared/errors'
import type { SettingKey, SettingValue } from '@shared/settings'

/** Stores a setting and tells every window. Throws when it could not be stored. */
export function changeSetting<Key extends SettingKey>(key: Key, value: SettingValue<Key>): void {
  if (!setSetting(key, value)) throw new AppError('DB_NOT_AVAILABLE', `The setting ${key} could not be stored`)
  broadcast(settings.onSettingsChanged, { key, value })
}
