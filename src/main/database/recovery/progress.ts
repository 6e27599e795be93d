import { createLogger } from '@node/log'
import { SECOND } from '@shared/time/durations'

const log = createLogger('Database')

type RecoveryProgress = { stage: 'copying'; rowsCopied: number } | { stage: 'indexing'; indexed: number; total: number }

/** Called in the middle of synchronous work: what it shows must not wait for the event loop. */
export type OnRecoveryProgress = (progress: RecoveryProgress) => void

/** Writes at most one line a second. */
export function createProgressLog(): OnRecoveryProgress {
  let loggedAt = -Infinity
  return (progress) => {
    if (performance.now() - loggedAt < SECOND) return
    loggedAt = performance.now()
    log.info(
      progress.stage === 'copying'
        ? `Rebuilding: ${progress.rowsCopied} rows saved so far`
        : `Rebuilding: ${progress.indexed} of ${progress.total} transcripts indexed`,
    )
  }
}
