import type { ResolvedTranscriptId } from '@bridge/namespaces/transcript'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { statusOf } from '@renderer/lib/errors/friendly'
import { useTranscript } from '@renderer/lib/library/detail'
import { isLocalTranscriptNotFound } from '@renderer/lib/library/local-detail'
import { queryKeys } from '@renderer/lib/query-keys'
import { getScreenshots } from '@renderer/lib/transcript/screenshot-requests'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import type { WorkSession } from '@shared/cloud/sessions'
import type { CloudScreenshot, TranscriptDetail } from '@shared/cloud/transcripts'
import { copiesOf } from '@shared/recordings/copies'
import { localIdOf } from '@shared/recordings/ids'
import { withNoteFields } from '@shared/summary/shown/note-fields'
import { SECOND } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { useEffect, useMemo, useRef, useState } from 'react'
import { isOfflinePlaceholderName, pickDisplayTranscriptName } from './display-name'
import { withLocalFallback } from './local-fallback'
import { type OpenRecording, toOpenRecording } from './open-recording'
import { deriveTranscriptRedirect } from './redirect'

export interface RecordingToOpen {
  recording: OpenRecording | null
  /** The id to open instead. */
  redirect: string | null
  /** Why there is none yet. A recording that is not found may still come. */
  failure: Error | null
  /** This computer has seen the recording before, so it is not missing. */
  isKnown: boolean
  refetch(): Promise<unknown>
}

const UNKNOWN: ResolvedTranscriptId = { kind: 'unknown', transcriptId: null, stagingId: null }

/** Everything that the reader shows of a recording, from wherever each part of it lies. */
export function useOpenRecording(id: string): RecordingToOpen {
  const { data: resolution, isFetching: isResolving } = useQuery({
    queryKey: [...queryKeys.transcriptResolutions, id],
    queryFn: async () =>
      (await desktop.transcript.resolveTranscriptId(id).catch(logFailure('[TranscriptDetail] id:'))) ?? UNKNOWN,
    enabled: id !== '',
    gcTime: 0,
  })
  const presentId = resolution ? deriveTranscriptRedirect(id, resolution) : null
  // The id may be that of a recording on this computer, which no request may name.
  const mayLoad = copiesOf({ id }).onlyHere !== null || (resolution !== undefined && !presentId)
  const { data, error, failureReason, refetch } = useTranscript(mayLoad ? id : '')
  // A recording that has just gone to the cloud is no longer here, and not missing: its new id is on its way.
  const isMoving = (isResolving || presentId !== null) && isLocalTranscriptNotFound(error)
  // The notes are read again under the new id, which would replace the words that are being typed.
  const isWriting = useIsWriting() && data !== undefined
  // Read ahead, so that no empty page stands between the two.
  const ahead = useTranscript((data && presentId) || '')
  // Deleted there on another device: under that id its copy here is found again.
  const isGone = statusOf(ahead.failureReason) === 404
  const isReady = !data || isGone || ahead.data !== undefined || ahead.isError
  // The cache keeps the last good reply, also of a recording that was deleted since, or is no longer shared.
  const detail = isMissing(error) && !isMoving ? undefined : data

  const failure = detail || isMoving ? null : (error ?? failureReason)
  const restored = useQuery({
    queryKey: ['restored-recording', id],
    queryFn: () =>
      desktop.transcript.restoreLocalIfCloudGone(id).catch(logFailure('[TranscriptDetail] local copy not restored:')),
    enabled: statusOf(failure) === 404,
    gcTime: 0,
  }).data

  const fallback = useQuery({
    queryKey: queryKeys.localFallbackSummary(id),
    queryFn: () =>
      desktop.transcript.getLocalFallbackSummary(id).catch(logFailure('[TranscriptDetail] local summary:')),
    enabled: mayLoad,
  }).data
  const screenshots = useScreenshots(detail)
  const sessionName = useSessionName(detail && isOfflinePlaceholderName(detail.fileName) ? detail.sessionId : '')

  const recording = useMemo(() => {
    if (!detail || fallback === undefined) return null
    const { fileName, createdAt } = detail
    const title = pickDisplayTranscriptName({
      fileName,
      sessionName,
      localFileName: fallback?.originalFilename,
      createdAt,
    })
    const filled = withNoteFields(withLocalFallback(detail, fallback))
    const hasMoved = presentId !== null && copiesOf({ id: presentId }).inAccount !== null
    return { ...toOpenRecording(id, { ...filled, screenshots }, { title, fallback }), hasMoved }
  }, [id, detail, fallback, screenshots, sessionName, presentId])

  return {
    recording,
    redirect:
      (isWriting || !isReady ? null : presentId) ??
      (restored?.outcome === 'restored' && restored.stagingId ? localIdOf(restored.stagingId) : null),
    failure,
    isKnown: resolution?.kind === 'transcript',
    refetch,
  }
}

/** Whether the caret is in a text editor of the page, or was a moment ago: the click that took it away has to arrive. */
function useIsWriting(): boolean {
  const [isWriting, setIsWriting] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const check = () => setIsWriting(document.activeElement?.matches('[contenteditable=true]') ?? false)
  useWindowEvent('focusin', () => {
    clearTimeout(timer.current)
    check()
  })
  useWindowEvent('focusout', () => {
    clearTimeout(timer.current)
    timer.current = setTimeout(check, SECOND)
  })
  useEffect(() => () => clearTimeout(timer.current), [])
  return isWriting
}

/** Deleted, or none that this person may see. */
export function isMissing(error: unknown): boolean {
  return isLocalTranscriptNotFound(error) || [403, 404].includes(statusOf(error))
}

/** The service may keep them under any of the recording's ids. */
function useScreenshots(detail: TranscriptDetail | undefined): CloudScreenshot[] | undefined {
  const { id = '', mediaId = '', sessionId = '', screenshots = [], hasScreenshots = false } = detail ?? {}
  const found = useQuery({
    queryKey: ['screenshots', id],
    queryFn: async () => {
      for (const target of [mediaId, id, sessionId].filter(Boolean)) {
        const reply = await getScreenshots(target).catch(logFailure('[TranscriptDetail] screenshots:'))
        if (reply?.screenshots.length) return reply.screenshots
      }
      return []
    },
    enabled: hasScreenshots && screenshots.length === 0 && copiesOf({ id }).inAccount !== null,
  }).data
  return screenshots.length > 0 ? screenshots : found
}

/** As this computer last saw it. */
function useSessionName(sessionId: string): string | null | undefined {
  return useQuery({
    queryKey: ['work-session-name', sessionId],
    queryFn: async () => {
      const sessions = await desktop.cache.getSessions().catch(logFailure('[TranscriptDetail] work session:'))
      return (sessions as WorkSession[] | null)?.find(({ id }) => id === sessionId)?.name?.trim() || null
    },
    enabled: sessionId !== '',
  }).data
}
