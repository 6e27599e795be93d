import { settings } from '@bridge/namespaces/settings'
import { AppError } from '@shared/errors'
import { setSetting } from './database/settings'
import { broadcast } from './window/push'

/** Stores a setting and tells every window. Throws when it could not be stored. */
export function changeSetting(key: string, value: string): void {
  if (!setSetting(key, value)) throw new AppError('DB_NOT_AVAILABLE', `The setting ${key} could not be stored`)
  broadcast(settings.onSettingsChanged, { key, value })
}
