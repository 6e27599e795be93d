import type { IpcFailure } from '@shared/results'
import type * as z from 'zod'
import { push, request } from '../operations'
import type * as schemas from '../schemas/clip'

export type ClipRequest = z.infer<typeof schemas.clipRequest>

/** `bad_input` is a wrong range or file name, `no_source` a recording that is not on this computer. */
export type SaveMediaErrorCode =
  'bad_input' | 'no_source' | 'no_audio' | 'cancelled' | 'download_failed' | 'disk_full' | 'failed'

export type SaveMediaFailure = IpcFailure<SaveMediaErrorCode>

/** A remote recording is downloaded first; a `scan` looks for pauses. Each phase counts from 0 to 100. */
export interface SaveMediaProgress {
  jobId: string
  phase: 'download' | 'scan' | 'cut'
  percent: number
}

export const clip = {
  save: request<(clip: ClipRequest) => { ok: true } | SaveMediaFailure>('clip:save'),
  /** Returns whether there was such a job. Its own reply then has the code `cancelled`. */
  cancel: request<(jobId: string) => boolean>('clip:cancel'),
  onProgress: push.disposer<[progress: SaveMediaProgress]>('clip:progress'),
}
