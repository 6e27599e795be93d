import type { CloudImproveStatus } from '@bridge/namespaces/offline/cloud-improve'
import { desktop, logFailure } from '@renderer/lib/desktop'
import type { RecordingDetail } from '@renderer/lib/library/local-detail'
import { queryKeys } from '@renderer/lib/query-keys'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { StagingId } from '@shared/ids'
import { copiesOf } from '@shared/recordings/copies'
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'

interface CloudImprove {
  /** Null when the recording was not made on this computer. */
  stagingId: StagingId | null
  status: CloudImproveStatus | null
  /** A run was planned or under way while this page was open, and was not cancelled. */
  seenRun: boolean
}

/** A recording that has gone to the cloud is still found by its files here. */
export function useCloudImprove(detail: Pick<RecordingDetail, 'id' | 'clientStagingId'>): CloudImprove {
  const stagingId = copiesOf(detail).here
  const { data: status = null, refetch } = useQuery({
    queryKey: queryKeys.cloudImproveStatus(stagingId),
    queryFn: async () =>
      (stagingId &&
        (await desktop.offline.cloudImprove
          .status(stagingId)
          .catch(logFailure('[Reader] cloud improvement status:')))) ??
      null,
    enabled: stagingId !== null,
    staleTime: 0,
  })
  const [seenRun, setSeenRun] = useState(false)
  if (status?.phase && !seenRun) setSeenRun(true)
  useSubscription(desktop.offline.cloudImprove.onChanged, async ({ clientStagingId, state }) => {
    if (clientStagingId !== stagingId) return
    const { data } = await refetch()
    if (state === 'cancelled' && !data?.phase) setSeenRun(false)
  })
  return { stagingId, status, seenRun }
}
