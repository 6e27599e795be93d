import type { BulkJobsRequest } from '@bridge/namespaces/post-processing'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { usePostProcessingStore } from './store'
import { postProcessingWords } from './words'

export function usePostProcessingQueue() {
  const items = usePostProcessingStore((queue) => queue.items)
  return { items, enqueueBulk, estimateBulk, cancel: cancelPostProcessing, retry: retryPostProcessing }
}

/** Returns the ids of the new jobs. What it throws is worded for the person. */
export async function enqueueBulk(jobs: BulkJobsRequest & { displayName?: string }): Promise<string[]> {
  const { t } = getT(postProcessingWords)
  const userId = getCurrentUserId()
  if (!userId) throw new Error(t('postProcessingQueueNotSignedIn'))
  if (jobs.transcriptIds.length === 0) return []
  const reply = await desktop.postProcessing
    .enqueueBulk({ ...jobs, userId, displayName: jobs.displayName ?? null })
    .catch((error) => Promise.reject(isUnserved(error) ? new Error(t('postProcessingQueueBulkUnavailable')) : error))
  // Code and reason stay as they came: support looks for them.
  if ('error' in reply) throw new Error(`${t('postProcessingQueueBulkFailed')} (${reply.code}): ${reply.error}`)
  return reply.jobIds
}

/** Seconds, or null when there is no estimate. Never rejects. */
export async function estimateBulk(jobs: BulkJobsRequest): Promise<number | null> {
  if (jobs.transcriptIds.length === 0) return 0
  try {
    const reply = await desktop.postProcessing.estimateBulk(jobs)
    if ('error' in reply) throw new Error(reply.error)
    return reply.etaSeconds
  } catch (error) {
    if (!isUnserved(error)) console.warn('[usePostProcessingQueue] estimateBulk failed:', error)
    return null
  }
}

export function cancelPostProcessing(queueItemId: string) {
  return desktop.postProcessing.cancel({ queueItemId, userId: getCurrentUserId() ?? '' })
}

export function retryPostProcessing(queueItemId: string) {
  return desktop.postProcessing.retry({ queueItemId, userId: getCurrentUserId() ?? '' })
}
