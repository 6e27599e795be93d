import type { IpcResult } from '@shared/results'
import type { TimeSpan } from '@shared/time/spans'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/editing'

export const offlineMedia = {
  /** The silent stretches of a recording whose sound lies on this computer, in seconds. */
  silenceMap:
    request<
      (media: z.infer<typeof schemas.mediaReference>) => IpcResult<{ silences: TimeSpan[] }, 'NO_MEDIA' | 'FAILED'>
    >('offline:media:silence-map'),
}
