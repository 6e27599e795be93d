import { settings } from '@bridge/namespaces/settings'
import { setSetting } from '@main/database/settings'
import { broadcast } from '@main/window/push'
import { AppError } from '@shared/errors'

/** Stores a setting and tells every window. Throws when it could not be stored. */
export function changeSetting(key: string, value: string): void {
  if (!setSetting(key, value)) throw new AppError('DB_NOT_AVAILABLE', `The setting ${key} could not be stored`)
  broadcast(settings.onSettingsChanged, { key, value })
}
