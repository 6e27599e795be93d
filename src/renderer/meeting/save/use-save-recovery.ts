import { desktop, logFailure } from '@renderer/lib/desktop'
import { MINUTE } from '@shared/time/durations'
import { useEffect } from 'react'
import { LOG_TAG } from './log'

const BACKGROUND_RECONCILER_INTERVAL_MS = 5 * MINUTE

/** Takes up unfinished saves at once, and failed ones now and then. Mount it once the main process knows the user. */
export function useSaveRecovery(): void {
  useEffect(() => {
    void runIfPending('recoverPendingSaves')
    const timer = setInterval(() => runIfPending('runReconcilerTick'), BACKGROUND_RECONCILER_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [])
}

/** Nearly every start has nothing to recover, and then loads none of the code that saves. */
async function runIfPending(step: 'recoverPendingSaves' | 'runReconcilerTick'): Promise<void> {
  const run = async () => {
    if ((await desktop.saveQueue.getPending()).length === 0) return
    const { meetingSaveService } = await import('./service')
    await meetingSaveService[step]()
  }
  await run().catch(logFailure(`${LOG_TAG} ${step} unexpected error:`))
}
