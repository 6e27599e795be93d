import { desktop, logFailure } from '@renderer/lib/desktop'

/**
 * Follows the recoveries on this computer that an earlier page began, so that what they bring back is no longer offered.
 * Nearly every start has none, and then loads none of the code that recovers.
 */
export async function resumeRecoveries(): Promise<void> {
  const resume = async () => {
    if ((await desktop.audio.scanOrphans()).length === 0) return
    const [{ listRecoverables }, { resumeRow }] = await Promise.all([import('./recoverables'), import('./recover')])
    for (const row of (await listRecoverables()).rows) await resumeRow(row)
  }
  await resume().catch(logFailure('[Recovery] the recoveries of an earlier page are not followed:'))
}
