/** Ties a meeting to its screen video, which is finished before the meeting is saved, until the two are one recording. */

import { localStore } from '@renderer/lib/local-store'
import { screenEditorHref } from '@renderer/lib/navigation/open-recording'
import { recordingExtension } from '@renderer/lib/recording/container'
import { namespacedCacheKey } from '@renderer/lib/session/user-keys'
import { asStagingId, type StagingId } from '@shared/ids'
import { isNonEmptyText, isRecord } from '@shared/json'
import type { SessionData } from '@shared/recordings/screen-session'
import { DAY, type Milliseconds, type Seconds } from '@shared/time/durations'

export const FINISHED_LINK_TTL_MS = 30 * DAY

const STATES = ['recording', 'finalizing', 'editing', 'ready', 'queued', 'kept-local', 'failed'] as const

/**
 * `editing`: the screen editor holds it. `ready`: it waits for the meeting's save, or to be attached. `queued`: it is
 * among the uploads. `kept-local`: it stays on this computer, where a meeting kept here still gets it.
 */
type MeetingVideoState = (typeof STATES)[number]

export interface MeetingVideoLink {
  meetingSessionId: string
  screenSessionId: string
  /** Where the meeting was transcribed. */
  engine: 'cloud' | 'local'
  streamingSessionId: string | null
  title: string
  /** How much of the meeting was recorded when its video began. Not known in its first second. */
  startsAtSec?: Seconds
  state: MeetingVideoState
  /** Of the saved meeting: the cloud's ids, or `local:`, `local-` or `local-staging:` before the id on this computer. */
  mediaId: string | null
  transcriptId: string | null
  /** How it ended for a meeting that is kept on this computer. */
  localAttach?: 'attached' | 'skipped'
  /** Why the video failed, or was not attached. */
  error?: string
  createdAt: number
  updatedAt: number
}

type AttachStep = 'done' | 'wait-video' | 'wait-save' | 'attach-local' | 'enqueue'

const storageKey = () => namespacedCacheKey('meeting-videos', 'links')

export function listMeetingVideoLinks(): MeetingVideoLink[] {
  const stored = localStore.readJson(storageKey())
  return Array.isArray(stored) ? stored.filter(isLink) : []
}

export function meetingVideoLinkFor(meetingSessionId: string): MeetingVideoLink | null {
  return listMeetingVideoLinks().find((link) => link.meetingSessionId === meetingSessionId) ?? null
}

export function meetingVideoLinkOfScreen(screenSessionId: string): MeetingVideoLink | null {
  return listMeetingVideoLinks().find((link) => link.screenSessionId === screenSessionId) ?? null
}

/** Takes the place of the meeting's earlier link. */
export function putMeetingVideoLink(link: MeetingVideoLink, now: Milliseconds = Date.now()): MeetingVideoLink {
  const stamped = { ...link, updatedAt: now }
  const links = listMeetingVideoLinks()
  const index = links.findIndex(({ meetingSessionId }) => meetingSessionId === link.meetingSessionId)
  writeLinks(index < 0 ? [...links, stamped] : links.with(index, stamped), now)
  return stamped
}

/** Null when the meeting has no link. */
export function updateMeetingVideoLink(
  meetingSessionId: string,
  changes: Partial<MeetingVideoLink>,
  now: Milliseconds = Date.now(),
): MeetingVideoLink | null {
  const link = meetingVideoLinkFor(meetingSessionId)
  return link && putMeetingVideoLink({ ...link, ...changes, meetingSessionId }, now)
}

export function removeMeetingVideoLink(meetingSessionId: string): void {
  writeLinks(listMeetingVideoLinks().filter((link) => link.meetingSessionId !== meetingSessionId))
}

/** The video of a recording that a page shows, under either form of its id. */
export function meetingVideoLinkForTranscript(transcriptId: string | null | undefined): MeetingVideoLink | null {
  if (!transcriptId) return null
  const bare = (id: string | null) => id?.replace(/^local(-staging)?:/, '')
  const isItsLink = ({ state, transcriptId: id }: MeetingVideoLink) =>
    state !== 'failed' && bare(id) === bare(transcriptId)
  return listMeetingVideoLinks().find(isItsLink) ?? null
}

/** A video that still waits for something is never forgotten. */
function isStaleFinishedLink(link: MeetingVideoLink, now: Milliseconds): boolean {
  return nextAttachStep(link) === 'done' && now - link.updatedAt > FINISHED_LINK_TTL_MS
}

export function nextAttachStep(link: MeetingVideoLink): AttachStep {
  if (link.state === 'queued' || link.state === 'failed') return 'done'
  if (link.state === 'recording' || link.state === 'finalizing' || link.state === 'editing') return 'wait-video'
  if (link.engine === 'local') {
    if (link.localAttach) return 'done'
    return localStagingIdOf(link) ? 'attach-local' : 'wait-save'
  }
  if (link.state === 'kept-local') return 'done'
  return link.mediaId ? 'enqueue' : 'wait-save'
}

/** The recording on this computer that the meeting became. Null for a cloud meeting, and for an unsafe id. */
export function localStagingIdOf({
  engine,
  transcriptId,
  mediaId,
}: Pick<MeetingVideoLink, 'engine' | 'transcriptId' | 'mediaId'>): StagingId | null {
  if (engine !== 'local') return null
  const id = transcriptId?.match(/^local-staging:(.*)$/)?.[1] ?? mediaId?.match(/^local[-:](.*)$/)?.[1]
  return id && /^[A-Za-z0-9_-]{1,100}$/.test(id) ? asStagingId(id) : null
}

/** A capture does not survive the application, so nobody else will finish these. */
export function linkStateAtLaunch(state: MeetingVideoState): MeetingVideoState {
  return state === 'recording' || state === 'finalizing' || state === 'editing' ? 'ready' : state
}

/** Of the uploaded video: "Weekly sync.mp4". */
export function meetingVideoFileName(
  title: string,
  session: Pick<SessionData, 'mimeType' | 'mp4Path' | 'tempWebmPath'>,
): string {
  const name = title
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  return `${name || 'Screen'}.${recordingExtension(session)}`
}

export function meetingVideoEditorPath(screenSessionId: string, meetingSessionId: string): string {
  return `${screenEditorHref(screenSessionId)}?meeting=${encodeURIComponent(meetingSessionId)}`
}

function writeLinks(links: readonly MeetingVideoLink[], now: Milliseconds = Date.now()): void {
  const kept = links.filter((link) => !isStaleFinishedLink(link, now))
  if (!localStore.writeJson(storageKey(), kept)) console.warn('[MeetingVideo] the links could not be stored')
}

/** An older version may have written the list. */
function isLink(link: unknown): link is MeetingVideoLink {
  return (
    isRecord(link) &&
    isNonEmptyText(link.meetingSessionId) &&
    typeof link.screenSessionId === 'string' &&
    (link.engine === 'cloud' || link.engine === 'local') &&
    STATES.some((state) => state === link.state) &&
    typeof link.updatedAt === 'number'
  )
}
