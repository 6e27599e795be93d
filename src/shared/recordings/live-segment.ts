import type { Milliseconds, Seconds } from '../time/durations'

/** One line of a transcript that is being spoken. Its times count from the start of the recording, pauses left out. */
export interface LiveSegment<Time extends number = number> {
  start: Time
  end: Time
  text: string
  /** The key by which later updates find the line. */
  turnOrder: number
  isFormatted: boolean
  speaker?: string
  turnId?: string
  /** Stays the same from the line's first tentative word on. */
  lineId?: string
  /** Its first words were shown at the end of the line before, while they could still change. */
  isContinuation?: true
  /** The microphone shows that the person at this computer spoke it. */
  ownerByMic?: boolean
}

export type CloudLiveSegment = LiveSegment<Milliseconds>
export type DeviceLiveSegment = LiveSegment<Seconds>
