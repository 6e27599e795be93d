/**
 * The uploads of this window as rows of the library. A recording has no other row between its last byte and its
 * transcript: without these it would be gone from the list for that time.
 */

import type { Transcript } from '@renderer/lib/library/entries'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { mediaSentFor, parseUploadKind, type UploadQueueItem } from '@renderer/lib/upload/queue-item'
import type { WorkSession } from '@shared/cloud/sessions'
import { HOUR, MINUTE, type Milliseconds } from '@shared/time/durations'
import { create } from 'zustand'
import { hasFailed, hasTranscript, mediaOf, type WindowUpload } from './items'

/** An upload that ended longer ago was listed by the cloud before this page looked. */
const RECENT: Milliseconds = 2 * MINUTE
/** After that the cloud has lost it, or its row comes too late to be waited for. */
const GIVE_UP_AFTER: Milliseconds = 2 * HOUR

/** A sent upload is given up by the time at which it was sent. */
export type MirroredUpload = WindowUpload & { sentAt: number | null }

export const useWindowUploads = create<{ uploads: Record<string, MirroredUpload> }>(() => ({ uploads: {} }))

onSignOutCleanup(() => useWindowUploads.setState({ uploads: {} }))

/** Brings the rows up to date with the upload queue. Without an earlier queue, what has ended stays out. */
export function apply(queue: readonly UploadQueueItem[], before?: readonly UploadQueueItem[], now = Date.now()): void {
  const held = useWindowUploads.getState().uploads
  const uploads = { ...held }
  const earlier = new Map(before?.map((item) => [item.id, item]))
  const present = new Set(queue.map(({ id }) => id))

  for (const item of queue) {
    if (earlier.get(item.id) === item) continue
    const hasEnded = item.status === 'completed'
    const wasSeenAtWork =
      item.id in held || (before && earlier.get(item.id)?.status !== 'completed' && isRecent(item, now))
    if (item.status === 'failed') delete uploads[item.id]
    else if (!hasEnded || wasSeenAtWork) uploads[item.id] = snapshotOf(item, held[item.id], now)
  }
  // Cancelled before it was sent: nothing of it will come.
  for (const { id, phase } of Object.values(held)) if (phase === 'sending' && !present.has(id)) delete uploads[id]

  const ids = new Set([...Object.keys(held), ...Object.keys(uploads)])
  if ([...ids].some((id) => !isEqual(held[id], uploads[id]))) useWindowUploads.setState({ uploads })
}

/**
 * What the cloud has of screen recordings and files whose upload was cancelled or has failed, as one text. It waits there
 * for the rest, which the activity centre offers to send.
 */
export function mediaOfFailedUploads(queue: readonly UploadQueueItem[]): string {
  return queue.filter(lacksFiles).flatMap(mediaSentFor).join(' ')
}

/** A file whose sound has arrived whole can be transcribed, and a meeting has its words without its video. */
function lacksFiles({ status, kind, audioMediaId }: UploadQueueItem): boolean {
  const sent = parseUploadKind(kind)
  return status === 'failed' && (sent === 'screen' || (sent === 'file' && !audioMediaId))
}

export function withoutFailedUploads(sessions: WorkSession[], failedMedia: string): WorkSession[] {
  const failed = new Set(failedMedia.split(' '))
  return failedMedia ? sessions.filter((session) => !mediaOf(session).some((id) => failed.has(id))) : sessions
}

function isRecent({ updatedAt }: UploadQueueItem, now: number): boolean {
  return now - updatedAt <= RECENT
}

function snapshotOf(item: UploadQueueItem, held: MirroredUpload | undefined, now: number): MirroredUpload {
  const isSent = item.status === 'completed'
  const sending = item.audioPendingMediaId || item.videoPendingMediaId
  return {
    id: item.id,
    name: item.friendlyName || held?.name || '',
    mediaId: item.audioMediaId || item.videoMediaId || sending || held?.mediaId || null,
    phase: isSent ? 'sent' : 'sending',
    progress: isSent ? null : item.progress,
    startedAt: held?.startedAt ?? new Date(item.createdAt || now).toISOString(),
    source: 'upload',
    sentAt: isSent ? (held?.sentAt ?? now) : null,
  }
}

function isEqual(a: MirroredUpload | undefined, b: MirroredUpload | undefined): boolean {
  if (!a || !b) return a === b
  return (Object.keys(a) as (keyof MirroredUpload)[]).every((field) => a[field] === b[field])
}

/** Which uploads have a better row by now, and which recordings have words that the list does not show yet. */
export function settleWindowUploads(
  uploads: readonly MirroredUpload[],
  sessions: readonly WorkSession[],
  transcripts: readonly Transcript[],
  now: number,
): { resolved: string[]; finishedSessions: string[] } {
  if (uploads.length === 0) return { resolved: [], finishedSessions: [] }
  const listedMedia = new Set(transcripts.map(({ mediaId }) => mediaId))
  const resolved: string[] = []
  const finishedSessions: string[] = []
  for (const { id, mediaId, sentAt } of uploads) {
    const session = mediaId && sessions.find((each) => mediaOf(each).includes(mediaId))
    if (sentAt !== null && now - sentAt > GIVE_UP_AFTER) resolved.push(id)
    else if (!mediaId) continue
    // Its sound may have waited there for days while its video is being sent.
    else if (listedMedia.has(mediaId) || (sentAt !== null && session && hasFailed(session))) resolved.push(id)
    else if (session && hasTranscript(session)) finishedSessions.push(session.id)
  }
  return { resolved, finishedSessions }
}

export function forgetWindowUploads(ids: readonly string[]): void {
  const { uploads } = useWindowUploads.getState()
  useWindowUploads.setState({
    uploads: Object.fromEntries(Object.entries(uploads).filter(([id]) => !ids.includes(id))),
  })
}

/** The sessions that had no words before and have some now, while the list of transcripts does not show them yet. */
export function sessionsAheadOfTranscripts(
  sessions: readonly WorkSession[],
  transcripts: readonly Transcript[],
  atWorkBefore: ReadonlySet<string>,
): string[] {
  if (atWorkBefore.size === 0) return []
  const known = new Set(transcripts.flatMap(({ id, sessionId }) => [id, sessionId]))
  return sessions
    .filter((session) => atWorkBefore.has(session.id) && hasTranscript(session))
    .filter(({ id, transcript_id }) => !known.has(id) && !known.has(transcript_id ?? id))
    .map(({ id }) => id)
}
