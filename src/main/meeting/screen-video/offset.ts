/** When the picture of a meeting begins within its sound. Both are recorded apart and, as a rule, end together. */
import { MINUTE, type Milliseconds, SECOND, type Seconds } from '@shared/time/durations'
import { roundToMillisecond as round } from '@shared/time/spans'

/** A larger gap is no late start: the picture was cut short, or added in the middle. */
const MAX_VIDEO_OFFSET_SEC: Seconds = MINUTE / SECOND
const ENDS_AGREE_TOLERANCE_SEC: Seconds = 3

export const OFFSET_SOURCES = ['lengths', 'ends', 'noted', 'wall-clock', 'unknown'] as const

export interface VideoOffset {
  offsetSec: Seconds
  source: (typeof OFFSET_SOURCES)[number]
}

interface MeetingTiming {
  audioSec: Seconds | null
  videoSec: Seconds | null
  /** What the meeting's page has noted. */
  startsAtSec?: Seconds
  audioStartedAt?: Milliseconds | null
  videoStartedAt?: Milliseconds | null
  /** The sound is what a crash left of it, so the two did end together. */
  isAudioCutByCrash?: boolean
}

export function resolveVideoStartOffset(timing: MeetingTiming): VideoOffset {
  const { audioSec, videoSec, startsAtSec, audioStartedAt, videoStartedAt, isAudioCutByCrash } = timing
  if (!isLength(audioSec)) return { offsetSec: 0, source: 'unknown' }
  const gap = isLength(videoSec) ? audioSec - videoSec : null
  if (startsAtSec !== undefined && startsAtSec < audioSec) {
    // A crash takes more of the one file than of the other, and a window may be closed before the meeting ends.
    const didEndTogether = !isAudioCutByCrash && gap !== null && Math.abs(gap - startsAtSec) <= ENDS_AGREE_TOLERANCE_SEC
    return didEndTogether
      ? { offsetSec: round(Math.max(0, gap)), source: 'ends' }
      : { offsetSec: round(startsAtSec), source: 'noted' }
  }
  if (gap !== null && gap <= MAX_VIDEO_OFFSET_SEC) return { offsetSec: round(Math.max(0, gap)), source: 'lengths' }

  const byClock = audioStartedAt && videoStartedAt ? (videoStartedAt - audioStartedAt) / SECOND : -1
  if (byClock >= 0 && byClock < audioSec) {
    return gap !== null && Math.abs(gap - byClock) <= ENDS_AGREE_TOLERANCE_SEC
      ? { offsetSec: round(gap), source: 'ends' }
      : { offsetSec: round(byClock), source: 'wall-clock' }
  }
  if (gap !== null && isAudioCutByCrash) return { offsetSec: round(gap), source: 'ends' }
  return { offsetSec: 0, source: 'unknown' }
}

function isLength(seconds: Seconds | null): seconds is Seconds {
  return seconds !== null && Number.isFinite(seconds) && seconds > 0
}
