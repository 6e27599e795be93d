/** Where the person was in a recording whose page went because the recording has another id now. */
import type { ReaderTab } from '@renderer/lib/reader/page'
import type { PlaceInText } from '@renderer/lib/reader/place-in-text'
import type { PlaybackClock } from '@renderer/lib/reader/playback-clock'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import type { Seconds } from '@shared/time/durations'

export interface KeptPlace {
  tab: ReaderTab
  /** Has chosen a tab, was listening, or had read on. */
  personPicked: boolean
  waitingForSummary: boolean
  time: Seconds | null
  isPlaying: boolean
  text: PlaceInText | null
}

/** By the recording's earlier id. */
export const keptPlaces = new Map<string, KeptPlace>()

onSignOutCleanup(() => keptPlaces.clear())

export function goOnPlaying(clock: PlaybackClock): void {
  const media = clock.media()
  if (!media) return
  // Its source is still to come.
  media.autoplay = true
  media.addEventListener('playing', () => (media.autoplay = false), { once: true })
}
