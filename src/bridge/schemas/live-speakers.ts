import * as z from 'zod'
import type { CloudSpeakerTurn } from '../namespaces/offline/speakers'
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
export const cloudTurns = z.array(z.unknown()).transform((turns): CloudSpeakerTurn[] =>
  turns.flatMap((turn) => {
    const { success, data } = cloudTurn.safeParse(turn)
    return success ? [data] : []
  }),
)
