import * as z from 'zod'
import { bytes, id } from './common'

/** The id becomes the name of the recording's files. */
const sessionId = z.string().regex(/^[A-Za-z0-9][A-Za-z0-9_-]{0,99}$/)

export const session = z.object({ sessionId })

export const prewarmRequest = z.object({ sttModelId: z.string().nullish() })

/** `language` is a code, or `auto`, `multi` or absent to detect it. */
export const startRequest = z.object({ sessionId, sttModelId: id, language: z.string().nullish() })

/** `pcm` is 16 kHz mono, signed 16-bit little-endian, normally 100 ms of it. */
export const frame = z.object({ sessionId, pcm: bytes })

export const previewRequest = z.object({ sessionId, live: z.boolean() })

/** Times are seconds. `speaker` is a bare letter. */
const segment = z.object({
  start: z.number(),
  end: z.number(),
  text: z.string(),
  turnOrder: z.number().optional(),
  speaker: z.string().nullish(),
  /** What was heard, where the person has corrected the text. */
  recognizedText: z.string().optional(),
})

export const persistRequest = z.object({
  sessionId,
  audioBytes: bytes.nullish(),
  audioMimeType: z.string().nullish(),
  /** In place of `audioBytes`: the session's WAV backup, which may be far too large for a message. */
  useWavBackup: z.boolean().optional(),
  segments: z.array(segment),
  durationSeconds: z.number(),
  /** Since the epoch. The recording is dated by it, also when its save had to wait. */
  endedAt: z.number().optional(),
  language: z.string().nullish(),
  sttModelId: z.string().nullish(),
  surface: z.enum(['meeting-live', 'live-record']).optional(),
  title: z.string().nullish(),
  attendees: z.array(z.string()).optional(),
  /** Also when no words were heard, for its notes or its video. */
  isKeptWithoutWords: z.boolean().optional(),
  /** By the bare letter of the live speaker. */
  liveSpeakerNames: z.record(z.string(), z.string()).optional(),
})
