import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { LiveReadinessReply } from '@shared/cloud/live'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'

/** False while the cloud has no speech recognizer, which setting up this computer gives it. */
export function useCloudCanTranscribe(): boolean {
  const { data } = useQuery({
    queryKey: ['streaming', 'readiness'],
    queryFn: () => readJsonWithLimit<LiveReadinessReply>(apiPath`/streaming/readiness`),
    retry: false,
    refetchInterval: ({ state }) => state.data?.isReady === false && 3 * SECOND,
  })
  return data?.isReady !== false
}
