import { Emitter, type Unsubscribe } from '@shared/events'

const events = new Emitter<{ enqueued: [] }>()

/** Call it after the transaction that queued something: it is sent at once, not at the next look at the queue. */
export function notifyOutboundEnqueued(): void {
  events.emit('enqueued')
}

export function onOutboundEnqueued(listener: () => void): Unsubscribe {
  return events.on('enqueued', listener)
}
