import { createLogger } from '@node/log'
import type { StagingId } from '@shared/ids'
import type { IpcFailure } from '@shared/results'

const log = createLogger('persistLiveLocalRecording')

/** Has the cloud transcribe a recording again. */
export interface CloudImproveRunner {
  plan(id: StagingId): Promise<{ ok: true } | IpcFailure<string>>
  /** Does nothing when the plan was cancelled meanwhile. */
  startPlanned(id: StagingId): unknown
}

/** Shows the cloud check as the recording's next step at once, and starts it after `steps`. Never rejects. */
export async function planCloudCheckAfterMeeting(
  runner: CloudImproveRunner | null,
  id: StagingId,
  steps: Promise<unknown>,
): Promise<void> {
  if (!runner) return log.warn(`cloud check for ${id} not planned: Improve in the cloud is not ready`)
  try {
    const plan = await runner.plan(id)
    if (!plan.ok) return log.warn(`cloud check for ${id} not planned: ${plan.code} ${plan.error}`)
    await Promise.allSettled([steps])
    await runner.startPlanned(id)
  } catch (error) {
    log.warn(`cloud check for ${id} failed to plan:`, error)
  }
}
