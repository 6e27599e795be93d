import { Emitter, type Unsubscribe } from '@shared/events'
import type { Seconds } from '@shared/time/durations'

/** Carries the player's time to whatever follows it, without drawing the page again for every tick. */
export interface PlaybackClock {
  /** Null while there is no player, or it does not know its time. */
  now(): Seconds | null
  playing(): boolean
  media(): HTMLMediaElement | null
  /** Holds this element, or none, and tells all listeners at once. Call it again after every seek. */
  publish(media: HTMLMediaElement | null): void
  subscribe(listener: () => void): Unsubscribe
}

export function createPlaybackClock(): PlaybackClock {
  const listeners = new Emitter<{ change: [] }>()
  let held: HTMLMediaElement | null = null
  return {
    now: () => (held && Number.isFinite(held.currentTime) ? (held.currentTime as Seconds) : null),
    media: () => held,
    playing: () => held !== null && !held.paused && !held.ended,
    publish(media) {
      held = media
      listeners.emit('change')
    },
    subscribe: (listener) => listeners.on('change', listener),
  }
}
