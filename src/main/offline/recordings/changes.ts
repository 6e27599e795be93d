import { Emitter, type Unsubscribe } from '@shared/events'

const events = new Emitter<{ changed: [] }>()

/** Call it after every change of a pending-sync row. */
export function emitLocalRecordingsChanged(): void {
  events.emit('changed')
}

export function onLocalRecordingsChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}
