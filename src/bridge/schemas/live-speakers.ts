import { lenientArray } from '@shared/schemas'
import * as z from 'zod'
import { bytes } from './common'

/** A sample has sound. */
export const sample = z.object({ pcm: bytes.refine(({ length }) => length >= 2, 'The sample is empty') })

export const likelyAnswer = z.object({
  label: z.string().default(''),
  profileId: z.string().default(''),
  accept: z.boolean().default(false),
})

const cloudTurn = z.object({
  turnOrder: z.number(),
  startMs: z.number(),
  endMs: z.number(),
  speaker: z.string(),
  text: z.string().optional(),
})

/** One bad turn does not cost the others. */
export const cloudTurns = lenientArray(cloudTurn)
