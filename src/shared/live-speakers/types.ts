import type { Milliseconds } from '../time/durations'

/** One step of a conversation's sound, as the voice worker heard it. It starts where the one before ended. */
export interface LiveSpeakerHop {
  endMs: Milliseconds
  /** The share of it that is speech, from 0 to 1. */
  speech: number
  /** The voice in the last window, of length 1. Null without speech. */
  vector: Float32Array | null
}

/** A stretch of the conversation with one letter, or with none where nobody is recognised. */
export interface LiveSpeakerSpan {
  startMs: Milliseconds
  endMs: Milliseconds
  label: string | null
}

/** A stored voice that an unnamed one sounds like, but not surely enough to name it. */
export interface LikelyVoice {
  name: string
  profileId: string
  kind: 'you' | 'named' | 'met'
  score: number
}

/** Who is in the conversation so far. */
export interface LiveSpeakerSnapshot {
  speakers: {
    label: string
    name: string | null
    /** The voice of the person at this computer. */
    you: boolean
    /** Known by a sample or by a stored voiceprint. */
    person: boolean
    stored?: true
    /** The label under which the same person is listed. */
    sameAs?: string
    likely?: LikelyVoice
  }[]
  speakingNow: string | null
  /** Voices that turned out to be one: from the dropped label to the kept one. */
  aliases: Record<string, string>
  /** A voice to ask about when everybody who was expected is known. */
  someoneNew: string | null
  closedSet: boolean
  /** Up to here, the letters no longer change. */
  decidedMs: Milliseconds
}

export interface LiveSpeakerPersonView {
  id: string
  name: string
  you: boolean
  label: string
}

export type VoiceSampleCheck =
  { ok: true } | { ok: false; reason: 'too-quiet' | 'two-voices' | 'sounds-like'; personId?: string }

export type LiveSpeakerSampleResult =
  | { ok: true; sampleId: string; voicedMs: Milliseconds; check: VoiceSampleCheck }
  | { ok: false; code: 'NO_MODELS' | 'FAILED'; error?: string }

export interface LiveSpeakerStatus {
  /** The person's setting. */
  enabled: boolean
  /** Both models are there. */
  ready: boolean
  vadReady: boolean
  embeddingId: string | null
  /** What is still to be downloaded. */
  downloadBytes: number
}
