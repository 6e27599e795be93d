import type { LocalScreenshot } from '@bridge/namespaces/offline/queue'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { queryKeys } from '@renderer/lib/query-keys'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { cloudReaderScreenshots, localReaderScreenshots, type ReaderScreenshot } from './screenshots'

/** The screenshots that were taken of a screen. */
export function useOwnScreenshots({ here, detail: { screenshots, trim } }: OpenRecording): ReaderScreenshot[] {
  const { data: local } = useQuery({
    queryKey: queryKeys.localScreenshots(here ?? ''),
    queryFn: async () => {
      const reply =
        here && (await desktop.offline.queue.getScreenshots(here).catch(logFailure('[Reader] local screenshots:')))
      return reply?.ok ? reply.screenshots : []
    },
    enabled: here !== null,
  })
  return useMemo(() => {
    if (!local?.length) return cloudReaderScreenshots(screenshots ?? [])
    // A trim in the account leaves the files here whole.
    const isKept = ({ timestamp }: LocalScreenshot) => !trim || (timestamp >= trim.startSec && timestamp <= trim.endSec)
    return localReaderScreenshots(local.filter(isKept))
  }, [local, screenshots, trim])
}
