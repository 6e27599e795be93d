import { lenientPartial } from '@shared/schemas'
import * as z from 'zod'
import { remoteMedia } from './clip'
import { id, stagingId } from './common'
import { keptRanges, mediaReference } from './editing'

export const kind = z.enum(['none', 'meeting', 'live', 'screen'])

export const state = z.object({
  kind,
  sessionId: z.string().optional(),
  meetingSessionId: z.string().optional(),
  startedAt: z.number().optional(),
  title: z.string().optional(),
  paused: z.boolean().optional(),
})

/** One wrong field must not hide from the quit question that a recording runs. */
export const stateChange = lenientPartial(state.extend({ endedSessionId: z.string() }))

/** What a trim in the cloud has left of a recording. */
const keepRange = z.object({ startSec: z.number(), endSec: z.number() })

/** The video is copied as it is; the sound becomes an M4A file. */
export const saveRequest = z.object({
  mode: z.enum(['video', 'audio']),
  /** The recording's title. */
  defaultName: z.string(),
  source: z.union([
    z.object({ stagingId, durationSec: z.number().nullish(), keepRange: keepRange.nullish() }),
    z.object({ remote: remoteMedia, keepRange }),
    /** Joined end to end. Only for a recording whose file is on this computer. */
    z.object({ media: mediaReference, ranges: keptRanges }),
  ]),
  jobId: id.optional(),
})
