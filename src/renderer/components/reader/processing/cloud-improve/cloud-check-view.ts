import type { CloudImproveStatus } from '@bridge/namespaces/offline/cloud-improve'
import type { CloudCheckView } from '@renderer/meeting/after-stop/steps'

/** A run that ended before the page was opened leaves no step behind. */
export function cloudCheckView(status: CloudImproveStatus | null, seenRun: boolean): CloudCheckView | null {
  if (!status) return null
  const { phase, minutes, lastFailure } = status
  if (phase) return { state: phase === 'planned' ? 'next' : 'working', minutes }
  return seenRun ? { state: lastFailure ? 'failed' : 'done', minutes: null } : null
}
