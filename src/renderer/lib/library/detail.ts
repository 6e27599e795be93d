/** One recording with its words, wherever it lives. */

import { badReply } from '@renderer/lib/cloud/client'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { isNetworkError } from '@renderer/lib/errors/classify'
import { extractMessage, statusOf } from '@renderer/lib/errors/friendly'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { getTranscript } from '@renderer/lib/transcript/requests'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { isRecord } from '@shared/json'
import { isLocalOnlyTranscriptId } from '@shared/recordings/ids'
import { MINUTE, SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { isLocalTranscriptNotFound, loadLocalStagingAsTranscriptDetail, type RecordingDetail } from './local-detail'
import { writeThrough } from './write-through'

/** The transcript of a link may take about 40 seconds to exist. */
const NOT_FOUND_RETRIES = 8
const NOT_FOUND_RETRY_MS = 5 * SECOND

const POLL_MS = 5 * SECOND
const SUMMARY_WAIT_MS = 5 * MINUTE

export function useTranscript(id = '') {
  return useQuery({
    queryKey: queryKeys.transcript(id),
    queryFn: () => fetchTranscriptDetail(id),
    enabled: id !== '',
    staleTime: MINUTE,
    retry: shouldRetryDetail,
    retryDelay: (attempt, error) =>
      statusOf(error) === 404 ? NOT_FOUND_RETRY_MS : Math.min(SECOND * 2 ** attempt, 10 * SECOND),
    refetchInterval: ({ state }) => transcriptDetailPollInterval(state.data, id, Date.now()),
  })
}

export function shouldRetryDetail(failures: number, error: Error): boolean {
  if (statusOf(error) === 403 || isLocalTranscriptNotFound(error)) return false
  return failures < (statusOf(error) === 404 ? NOT_FOUND_RETRIES : 2)
}

/** Asks again while words, speakers or a fresh recording's summary are still being made. */
export function transcriptDetailPollInterval(detail: TranscriptDetail | undefined, id: string, now: number) {
  if (!detail || detail.status === 'failed') return false
  if (!detail.fullText && detail.segments.length === 0) return POLL_MS
  const isComing = isLocalOnlyTranscriptId(id)
    ? detail.speakersPending
    : !detail.summaryMarkdown && !detail.summarySkipped && now - Date.parse(detail.createdAt) < SUMMARY_WAIT_MS
  return isComing ? POLL_MS : false
}

export async function fetchTranscriptDetail(id: string): Promise<RecordingDetail> {
  if (isLocalOnlyTranscriptId(id)) return loadLocalStagingAsTranscriptDetail(id)
  const userId = getCurrentUserId()
  try {
    const reply: unknown = await getTranscript(id)
    if (!isDetail(reply)) throw badReply()
    const detail = await mergeTranslationOverlay(id, reply)
    if (getCurrentUserId() === userId)
      void writeThrough('transcript detail', desktop.cache.setTranscriptDetail(id, detail))
    return detail
  } catch (error) {
    const kept: unknown = gotNoReply(error) && (await desktop.cache.getTranscriptDetail(id).catch(() => null))
    if (!isDetail(kept)) throw error
    console.info('[Cache] Serving transcript detail from cache (offline)')
    return mergeTranslationOverlay(id, kept)
  }
}

/** Lays a translation that was made on this computer over a recording of the cloud. Never rejects. */
export async function mergeTranslationOverlay(id: string, detail: TranscriptDetail): Promise<TranscriptDetail> {
  try {
    const reply = await desktop.transcript.getTranslationOverlay(id)
    if (!reply.ok || !reply.overlay) return detail
    const { translatedSegments, originalText, translatedTo } = reply.overlay
    return {
      ...detail,
      translatedSegments: translatedSegments.map((segment) => ({ start: 0, end: 0, ...segment })),
      originalText: detail.originalText ?? originalText,
      translatedTo: detail.translatedTo ?? translatedTo,
    }
  } catch (error) {
    if (!isUnserved(error)) console.warn('[useTranscript] mergeTranslationOverlay failed (non-fatal):', error)
    return detail
  }
}

/** When the cloud refuses the request, the cached copy is not used. */
function gotNoReply(error: unknown): boolean {
  return statusOf(error) === 0 || isNetworkError(extractMessage(error))
}

function isDetail(value: unknown): value is TranscriptDetail {
  return isRecord(value) && typeof value.fileName === 'string' && [value.segments, value.speakers].every(Array.isArray)
}
