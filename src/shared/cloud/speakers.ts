import type { SegmentSpeakerChange } from '../speakers/speaker-change'
import type { Seconds } from '../time/durations'

/** `PATCH /transcripts/:id/speakers` takes a list of these as `speakers`. */
export interface SpeakerRename {
  /** The id of the speaker's row, or the label of the voice. */
  id: string
  displayName: string
}

/** `POST /transcripts/:id/segments/speaker`. Refused with `LINES_CHANGED` when the lines no longer read as sent. */
export interface LineSpeakerChange {
  /** Places in the transcript's segments, both included. */
  from: number
  through: number
  change: SegmentSpeakerChange
  /** Changes `from` and every later line of the same speaker, in place of `from` to `through`. */
  laterSameSpeaker?: boolean
  check: { first: LineAsRead; last: LineAsRead }
}

export interface LineAsRead {
  start: Seconds
  text: string
}
