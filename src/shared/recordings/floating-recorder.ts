import type { Size } from '../geometry'
import { SECOND, type Seconds } from '../time/durations'

/** What the floating card shows of a running recording while its window is out of sight. */
export interface FloatingRecorderSnapshot {
  meetingSessionId: string
  title: string
  /** In seconds, when it was sent. */
  duration: number
  /** Milliseconds since the epoch. */
  sentAt: number
  paused: boolean
  /** From 0 to 1. Null for a sound that is not recorded, or has no level of its own. */
  micLevel: number | null
  systemLevel: number | null
  micOff?: true
  speakingLine: string
  /** `voice` is the speaker's place in the palette, or -1. */
  lines: { speaker: string; voice: number; text: string }[]
  collections: { id: string; name: string; color: string | null }[]
  /** The appearance of the window that records. */
  look: string
  /** Null when a question can be asked. */
  askDisabledReason: string | null
  /** Of the screen: `mark` then takes a screenshot. */
  screen?: true
}

export type FloatingRecorderCommand = 'stop' | 'mark' | 'ask' | 'open'

export type FloatingRecorderMode = 'compact' | 'expanded'

/** The card counts on by itself, because a minimised window may be throttled. */
export function snapshotSecondsAt(
  { duration, sentAt, paused }: Pick<FloatingRecorderSnapshot, 'duration' | 'sentAt' | 'paused'>,
  now: number,
): Seconds {
  return paused ? duration : duration + Math.max(0, Math.floor((now - sentAt) / SECOND))
}

/** In pixels, with corners of 16. The small one is a pill; the large one is as high as its page says. */
export const FLOATING_RECORDER_COMPACT_SIZE: Size = { width: 340, height: 52 }
export const FLOATING_RECORDER_WIDTH = 374
export const FLOATING_RECORDER_HEIGHT = { smallest: 100, first: 236, largest: 480 }
