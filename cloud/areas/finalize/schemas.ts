import { text } from '@cloud/http/input'
import * as z from 'zod'

const MAX_UNSENT_RANGES = 50

const spoken = z.object({ text: z.string(), start: z.number(), end: z.number(), speaker: text(200).nullish() })

export const segments = z.array(spoken.extend({ words: z.array(spoken).optional() }))

export const recordedAt = z.iso.datetime()

export const unsentRanges = z
  .array(z.object({ startMs: z.number(), endMs: z.number() }))
  .transform((ranges) => ranges.slice(0, MAX_UNSENT_RANGES))
