import type { IpcResult } from '@shared/results'
import type * as z from 'zod'
import { request } from '../../operations'
import type * as schemas from '../../schemas/video-leg'

/** The part of `offline.queue` that steers a screen video on its way to the cloud. */
export const videoLeg = {
  /** `cancel-prepare` stops the smaller copy that is made ahead of it. */
  videoLegControl: request<
    (control: z.infer<typeof schemas.videoLegControl>) => IpcResult<unknown, 'ALREADY_SENDING' | 'ALREADY_SENT'>
  >('offline:queue:video-leg-control'),
}
