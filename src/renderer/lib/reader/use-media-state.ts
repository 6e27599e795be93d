import type { Seconds } from '@shared/time/durations'
import { useEffect, useReducer } from 'react'
import type { PlaybackClock } from './playback-clock'

interface MediaState {
  time: Seconds
  /** Null while it is unknown, and for good in a file that a recorder has left without its length. */
  duration: Seconds | null
  isPlaying: boolean
  speed: number
  hasPicture: boolean
}

/** Draws the calling component again whenever the player moves on. Keep it small. */
export function useMediaState(clock: PlaybackClock): MediaState {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  useEffect(() => clock.subscribe(redraw), [clock])
  const media = clock.media()
  return {
    time: clock.now() ?? 0,
    duration: media && Number.isFinite(media.duration) ? media.duration : null,
    isPlaying: clock.playing(),
    speed: media?.playbackRate ?? 1,
    hasPicture: media instanceof HTMLVideoElement && media.videoWidth > 0,
  }
}
