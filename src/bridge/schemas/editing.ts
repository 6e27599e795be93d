/** What a page asks of a recording that lies on this computer: a trim, a redo, a map of its silences. */
import { sortedByStart } from '@shared/time/spans'
import * as z from 'zod'
import { id, stagingId } from './common'

const SPEAKERS_MAX = 20
const CUT_RANGES_MAX = 20_000

export const trim = z
  .object({ clientStagingId: stagingId, startSec: z.number().nonnegative(), endSec: z.number() })
  .refine(({ startSec, endSec }) => endSec > startSec, 'The end must come after the start')

/** Like the flags, a value that makes no sense counts as left out: the number is then detected. */
const speakerCount = z.coerce.number().int().min(1).max(SPEAKERS_MAX).optional().catch(undefined)
const flag = z.boolean().optional().catch(undefined)

export const speakersRedo = z.object({
  clientStagingId: stagingId,
  numSpeakers: speakerCount,
  /** True unless it is false: the names stay with their voices. */
  keepNames: flag,
})

export const transcriptRedo = z.object({
  clientStagingId: stagingId,
  /** Empty or left out, it is detected. */
  language: z.string().optional().catch(undefined),
  /** With the most accurate speech model on this computer, if that is better than the recording's usual one. */
  accurate: flag,
  keepNames: flag,
})

/** By its staging id, or by the id of the cloud transcript whose sound was kept here. The staging id goes first. */
export const mediaReference = z.object({ stagingId: stagingId.optional(), transcriptId: id.optional() })

/** The parts of a recording that a cut keeps, in seconds. One that makes no sense refuses the whole cut. */
export const keptRanges = z
  .array(z.object({ start: z.number().nonnegative(), end: z.number() }).refine(({ start, end }) => end > start))
  .min(1)
  .max(CUT_RANGES_MAX)
  .transform(sortedByStart)
