/*
 * Gets the expected duration of a set of jobs, from the caller or by a query, and puts it into
 * words. The hook reports a state, and its seconds can go on to the formatter.
 */
import type { BulkJobsRequest } from '@bridge/namespaces/post-processing'
import type { Translator } from '@renderer/lib/i18n'
import { estimateBulk } from '@renderer/lib/post-processing/queue'
import type { Seconds } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import type { applyWords } from './words'

type BulkEstimate = { state: 'idle' | 'loading' | 'error' } | { state: 'value'; seconds: Seconds }

/** How long the jobs would take together. `known` is an estimate that somebody has already. */
export function useBulkEstimate(jobs: BulkJobsRequest | null, known: Seconds | undefined): BulkEstimate {
  const { data, isPending } = useQuery({
    queryKey: ['post-processing-estimate', jobs],
    queryFn: () => jobs && estimateBulk(jobs),
    enabled: jobs !== null && known === undefined,
    gcTime: 0,
  })
  // A known estimate wins, even where `jobs` is null.
  if (known !== undefined) return { state: 'value', seconds: known }
  // This comes before the pending check, because a disabled query without data also counts as
  // pending.
  if (!jobs) return { state: 'idle' }
  if (isPending) return { state: 'loading' }
  return typeof data === 'number' ? { state: 'value', seconds: data } : { state: 'error' }
}

/** "1 minute 30 seconds" */
export function formatBulkEta(seconds: Seconds, t: Translator<typeof applyWords>['t']): string {
  if (!Number.isFinite(seconds) || seconds <= 0) return t('txPostEtaUnderSecond')
  // Rounded up before splitting, so 119.5 becomes 120 and reads as 2 minutes, not 1 minute 60
  // seconds.
  const whole = Math.ceil(seconds)
  if (seconds < 60) return t('txPostEtaSeconds', { seconds: whole })
  const [minutes, rest] = [Math.floor(whole / 60), whole % 60]
  return rest === 0 ? t('txPostEtaMinutes', { minutes }) : t('txPostEtaMinutesSeconds', { minutes, seconds: rest })
}
