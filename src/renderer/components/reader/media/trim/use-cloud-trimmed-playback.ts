import type { Seconds } from '@shared/time/durations'
import { useEffect } from 'react'
import type { ClipRange } from '../clip-range'

/** Players stop a little before the end that they were given. */
const END_MARGIN: Seconds = 0.05
const TOLERANCE: Seconds = 0.25

/** The cloud stores the whole recording, so the player has to stay inside the part that a trim has left. */
export function useCloudTrimmedPlayback(media: HTMLMediaElement | null, trim: ClipRange | null | undefined): void {
  const { startSec, endSec } = trim ?? {}
  useEffect(() => {
    if (!media || startSec === undefined || endSec === undefined) return
    const hold = () => {
      const { currentTime } = media
      if (!Number.isFinite(currentTime)) return
      if (currentTime >= endSec - END_MARGIN) {
        if (!media.paused) media.pause()
        if (currentTime > endSec + TOLERANCE) media.currentTime = endSec
      } else if (currentTime < startSec - TOLERANCE) media.currentTime = startSec
    }
    const onPlay = () => {
      if (media.currentTime >= endSec - END_MARGIN) media.currentTime = startSec
      else hold()
    }
    const holdOn = ['timeupdate', 'seeked', 'loadedmetadata']
    for (const event of holdOn) media.addEventListener(event, hold)
    media.addEventListener('play', onPlay)
    hold()
    return () => {
      for (const event of holdOn) media.removeEventListener(event, hold)
      media.removeEventListener('play', onPlay)
    }
  }, [media, startSec, endSec])
}
