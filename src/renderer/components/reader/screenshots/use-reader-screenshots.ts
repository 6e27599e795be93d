import { desktop, logFailure } from '@renderer/lib/desktop'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useRecordingNotes } from '../notes/use-recording-notes'
import { cloudReaderScreenshots, localReaderScreenshots, type ReaderScreenshot } from './screenshots'

/** In the order of the recording, with the pictures of its notes. */
export function useReaderScreenshots(recording: OpenRecording): ReaderScreenshot[] {
  const { stagingId, detail } = recording
  const notes = useRecordingNotes(recording).notes?.own ?? null
  const local = useQuery({
    queryKey: ['local-screenshots', stagingId],
    queryFn: async () => {
      const reply =
        stagingId &&
        (await desktop.offline.queue.getScreenshots(stagingId).catch(logFailure('[Reader] local screenshots:')))
      return reply?.ok ? reply.screenshots : []
    },
    enabled: stagingId !== null,
  }).data
  const { screenshots } = detail
  return useMemo(
    () => (stagingId ? localReaderScreenshots(local ?? [], notes) : cloudReaderScreenshots(screenshots ?? [], notes)),
    [stagingId, local, screenshots, notes],
  )
}
