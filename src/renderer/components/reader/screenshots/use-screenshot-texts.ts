import type { ScreenshotTexts } from '@bridge/namespaces/screenshot-text'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { listScreenshotText, registerScreenshotText } from '@renderer/lib/screen/slides/requests'
import { MINUTE, SECOND } from '@shared/time/durations'
import { type UseQueryResult, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'

/** Before the links of the pictures run out. */
const REGISTER_AGAIN_MS = 30 * MINUTE
const ASK_AGAIN_MS = 5 * SECOND

/** Has the screenshots of a recording in the cloud read on this computer, so that a search finds their words. */
export function useScreenshotRegistration({ id, onlyHere, detail }: OpenRecording): UseQueryResult<ScreenshotTexts> {
  const { mediaId, screenshots = [] } = detail
  return useQuery({
    queryKey: ['screenshot-text', 'registered', id, screenshots.map((screenshot) => screenshot.id)],
    queryFn: () => registerScreenshotText(id, [mediaId], screenshots),
    // An empty list may also mean that it could not be loaded.
    enabled: !onlyHere && screenshots.length > 0,
    staleTime: REGISTER_AGAIN_MS,
  })
}

/** By the id of the screenshot. They come in one after the other. */
export function useScreenshotTexts(recording: OpenRecording): ReadonlyMap<string, string> {
  const { data: registered } = useScreenshotRegistration(recording)
  const { data: listed } = useQuery({
    queryKey: ['screenshot-text', 'listed', recording.id],
    queryFn: () => listScreenshotText(recording.id),
    enabled: registered !== undefined && isReading(registered),
    refetchInterval: ({ state }) => (state.data && !isReading(state.data) ? false : ASK_AGAIN_MS),
  })
  const items = (listed ?? registered)?.items
  return useMemo(() => new Map(items?.map(({ screenshotId, text }) => [screenshotId, text ?? ''])), [items])
}

function isReading({ engine, items }: ScreenshotTexts): boolean {
  return engine === 'ready' && items.some(({ status }) => status === 'pending')
}
