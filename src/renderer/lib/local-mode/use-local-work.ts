import type { LocalWorkJob, LocalWorkSnapshot } from '@bridge/namespaces/offline/local-work'
import { desktop } from '@renderer/lib/desktop'
import { useSubscription } from '@renderer/lib/use-subscription'
import { SECOND } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'

export const EMPTY_LOCAL_WORK: LocalWorkSnapshot = { jobs: [], waitingForMeeting: false }

/** While jobs are listed the list is also read at this pace, in case a notice was missed. */
const BUSY_REFRESH_MS = 10 * SECOND

const LOCAL_WORK_KEY = ['local-work']

/** Many parts of a page follow the work, and all hear of a change at once. One read is enough for them. */
let isReadAsked = false

export type LocalWork = ReturnType<typeof useLocalWork>

/** What the engines on this computer are doing now and next. A failed read leaves the last list. */
export function useLocalWork() {
  const queries = useQueryClient()
  const [cancelling, setCancelling] = useState<readonly string[]>([])
  const { data } = useQuery({
    queryKey: LOCAL_WORK_KEY,
    queryFn: () => desktop.offline.localWork.snapshot(),
    refetchInterval: ({ state }) => (state.data?.jobs.length ? BUSY_REFRESH_MS : false),
    staleTime: 0,
    retry: false,
  })

  /** A read that is under way may be older than the notice, so it is dropped. */
  async function refresh() {
    if (isReadAsked) return
    isReadAsked = true
    await queries.cancelQueries({ queryKey: LOCAL_WORK_KEY })
    isReadAsked = false
    await queries.invalidateQueries({ queryKey: LOCAL_WORK_KEY })
  }

  async function cancel({ id, kind }: LocalWorkJob) {
    setCancelling((ids) => [...ids, id])
    try {
      await (kind === 'ai' ? desktop.offline.transcribe.llmCancel(id) : desktop.offline.hub.cancelQueuedJob(id))
    } catch (error) {
      console.warn('[LocalWork] cancel failed:', error)
    }
    setCancelling((ids) => ids.filter((each) => each !== id))
    await refresh()
  }

  useSubscription(desktop.offline.localWork.onChanged, refresh)
  return { available: data !== undefined, snapshot: data ?? EMPTY_LOCAL_WORK, cancelling, cancel, refresh }
}

/** Whether all that is left to do for a recording waits until the person's meeting ends. `ids`: all of its ids. */
export function useWaitsForMeeting(ids: readonly string[]): boolean {
  const { jobs, waitingForMeeting } = useLocalWork().snapshot
  const own = jobs.filter(({ recordingId }) => ids.includes(recordingId ?? ''))
  return waitingForMeeting && own.length > 0 && own.every(({ state }) => state === 'waiting')
}
