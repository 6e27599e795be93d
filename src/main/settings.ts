import { settings } from '@bridge/namespaces/settings'
import { AppError } from '@shared/errors'
import { Emitter, type Unsubscribe } from '@shared/events'
import { setSetting } from './database/settings'
import { broadcast } from './window/push'

const events = new Emitter<{ changed: [key: string, value: string] }>()

/** Stores a setting and tells every window. Throws when it could not be stored. */
export function changeSetting(key: string, value: string): void {
  if (!setSetting(key, value)) throw new AppError('DB_NOT_AVAILABLE', `The setting ${key} could not be stored`)
  broadcast(settings.onSettingsChanged, { key, value })
  events.emit('changed', key, value)
}

export function onSettingChanged(listener: (key: string, value: string) => void): Unsubscribe {
  return events.on('changed', listener)
}
