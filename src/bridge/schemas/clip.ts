import * as z from 'zod'
import { id, stagingId } from './common'

/** The service's own addresses are opened as the signed-in user; a token from a page is never used. */
export const remoteMedia = z.object({ url: z.string(), authToken: z.string().nullish() })

export const clipRequest = z.object({
  /** Names the job for `cancel` and `onProgress`. */
  jobId: id,
  source: z.discriminatedUnion('kind', [
    /** A cloud transcript whose sound is on this computer. */
    z.object({ kind: z.literal('transcript'), id }),
    z.object({ kind: z.literal('staging'), id: stagingId }),
    remoteMedia.extend({ kind: z.literal('remote') }),
  ]),
  startSec: z.number(),
  endSec: z.number(),
  mode: z.enum(['audio', 'video']),
  /** A path that `showSaveDialog` returned to this page. It ends in `.m4a` or `.mp4`. */
  outputPath: z.string(),
})
