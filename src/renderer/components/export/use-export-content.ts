import { buildExportContentFromDetail, readMoreForExport, withMoreContent } from '@renderer/lib/export/content'
import { useTranscript } from '@renderer/lib/library/detail'
import type { TranscriptContentForExport } from '@shared/export/content'
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'

/** `given` saves reading the recording again. Its notes are read in any case. */
export function useExportContent(
  id: string,
  name: string,
  given: TranscriptContentForExport | undefined,
): { content: TranscriptContentForExport | null; hasFailed: boolean } {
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
    return base && more ? withMoreContent(base, more) : (base ?? null)
  }, [given, detail, name, more])
  return { content, hasFailed: !content && isError }
}
