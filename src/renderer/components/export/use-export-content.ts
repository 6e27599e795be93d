import { buildExportContentFromDetail, readMoreForExport, withMoreContent } from '@renderer/lib/export/content'
import { useTranscript } from '@renderer/lib/library/detail'
import type { TranscriptContentForExport } from '@shared/export/content'
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'

interface ExportContent {
  content: TranscriptContentForExport | null
  /** False while only the detail is there. */
  isComplete: boolean
  hasFailed: boolean
}

/**
 * `given` saves reading the recording again. What a detail leaves out is read in any case. A file that the cloud builds
 * has no summary that only this computer holds.
 */
export function useExportContent(
  id: string,
  name: string,
  given: TranscriptContentForExport | undefined,
  isBuiltHere: boolean,
): ExportContent {
  const { data: detail, isError } = useTranscript(given ? '' : id)
  const more = useQuery({
    queryKey: ['export-more', id],
    queryFn: () => readMoreForExport(id),
    networkMode: 'always',
    gcTime: 0,
    refetchOnWindowFocus: false,
  }).data
  const content = useMemo(() => {
    const base = given ?? (detail && buildExportContentFromDetail(detail, name))
    return base && more ? withMoreContent(base, isBuiltHere ? more : { ...more, summary: '' }) : (base ?? null)
  }, [given, detail, name, more, isBuiltHere])
  return { content, isComplete: more !== undefined, hasFailed: !content && isError }
}
