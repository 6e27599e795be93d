/*
 * Fetches the cloud's preview of an export and gives it back as one `Preview` object. The format
 * and the options are joined into a string that serves both as cache key and as the sign that the
 * choices have settled. Slides arrive as an outline, all else as text, and errors are returned as
 * a message key instead of being thrown.
 */
import { statusOf } from '@renderer/lib/errors/friendly'
import { type ExportFormat, exportQuery, fetchExportBlob, fetchPptxOutline } from '@renderer/lib/export/requests'
import { gotNoReply } from '@renderer/lib/library/detail'
import { useSettled } from '@renderer/lib/use-settled'
import type { RecapSlide } from '@shared/export/deck/slides'
import type { ExportOptions } from '@shared/export/options'
import { useQuery } from '@tanstack/react-query'

const QUIET_MS = 250

export interface Preview {
  text?: string
  slides?: RecapSlide[]
  failure?: 'exportNoAccess' | 'exportPreviewFailed'
  /** There is no connection, so a save builds the file here. */
  isOffline?: boolean
}

/** What the cloud service would write. It is asked once the choices have rested for a moment. */
export function useCloudPreview(transcriptId: string, format: ExportFormat, options: ExportOptions): Preview {
  const choices = format + exportQuery(options)
  const settled = useSettled(choices, QUIET_MS)
  const { data, error } = useQuery({
    queryKey: ['export-preview', transcriptId, choices],
    queryFn: async (): Promise<Preview> =>
      format === 'pptx'
        ? { slides: await fetchPptxOutline(transcriptId, options) }
        : { text: await (await fetchExportBlob(transcriptId, format, { preview: true, options })).text() },
    enabled: settled === choices,
    networkMode: 'always',
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    retry: false,
    refetchOnWindowFocus: false,
    refetchOnReconnect: false,
  })
  // An empty object means that the answer is still awaited, also while the choices are settling.
  if (!error) return data ?? {}
  const failure = [403, 404].includes(statusOf(error) ?? 0) ? 'exportNoAccess' : 'exportPreviewFailed'
  // `isOffline` comes on top of `failure`, so a caller that treats the two differently has to look
  // at both.
  return { failure, isOffline: gotNoReply(error) }
}
