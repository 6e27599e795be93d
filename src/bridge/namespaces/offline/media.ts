import type { TimeSpan } from '@shared/time/spans'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/editing'
import type { SaveMediaFailure } from '../clip'

export type MediaReference = z.infer<typeof schemas.mediaReference>

export const offlineMedia = {
  /**
   * The silent stretches of a recording whose sound lies on this computer, in seconds. `clip.onProgress` reports the
   * job and `clip.cancel` ends it.
   */
  silenceMap:
    request<(media: MediaReference, jobId: string) => { ok: true; silences: TimeSpan[] } | SaveMediaFailure>(
      'offline:media:silence-map',
    ),
}
