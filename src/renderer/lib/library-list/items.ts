/** The rows of the library. A recording is one row, whether a transcript, the cloud's work or this window's upload knows it. */

import { parseDate } from '@renderer/lib/dates'
import type { Transcript } from '@renderer/lib/library/entries'
import { startOfRow } from '@renderer/lib/library/recording-start'
import type { CollectionLabel } from '@shared/cloud/collections'
import type { MediaStatus, WorkSession } from '@shared/cloud/sessions'
import { stripMarkdown } from '@shared/export/text-files'
import { textsOf } from '@shared/json'
import { copiesOf } from '@shared/recordings/copies'
import { LOCAL_ID_PREFIX, localIdOf } from '@shared/recordings/ids'
import { attendeeName, peopleAttendees } from '@shared/speakers/attendees'
import { collapseSpaces } from '@shared/summary/answer-text'
import { foldWords } from '@shared/text/fold'
import type { Seconds } from '@shared/time/durations'

/** `mic` is what was recorded and transcribed on this computer without being a meeting. */
export type SourceKind = 'meeting' | 'live' | 'mic' | 'upload' | 'link'

/** `text`: only its text is in the account. */
type KeptWhere = 'cloud' | 'text' | 'computer'

export type WorkingStage = 'syncing' | 'uploading' | 'queued' | 'transcribing'

type LibraryStatus =
  | { tone: 'ready' }
  /** `progress` is a percentage. */
  | { tone: 'working'; stage: WorkingStage; progress: number | null }
  | { tone: 'offline' }
  | { tone: 'failed'; reason: 'sync' | 'local' | 'transcription'; canRetry: boolean }

export interface LibraryItem {
  /** That of a recording made here stays when its text reaches the account, and with it tick, preview and focus. */
  key: string
  /** None while there is no text to open. */
  transcriptId: string | null
  mediaId: string | null
  sessionId: string | null
  name: string
  createdAt: string
  duration: Seconds | null
  source: SourceKind
  collections: CollectionLabel[]
  kept: KeptWhere
  /** Nothing of it is in the account. */
  isLocal: boolean
  /** Its text is in the account by now, and was written by this computer. */
  isTranscribedHere: boolean
  isShared: boolean
  sharedByName: string | null
  /** One plain line. */
  summary: string
  people: string[]
  status: LibraryStatus
}

/** An upload that this window is sending, or has just sent. */
export interface WindowUpload {
  id: string
  name: string
  mediaId: string | null
  phase: 'sending' | 'sent'
  progress: number | null
  startedAt: string
  source: 'upload'
}

interface LibrarySources {
  transcripts: readonly Transcript[]
  sessions: readonly WorkSession[]
  uploads?: readonly WindowUpload[]
}

export interface LibraryNames {
  transcript(row: Transcript): string
  session(session: WorkSession): string
}

const READY: LibraryStatus = { tone: 'ready' }

const LINK_SOURCES = new Set(['social_media', 'social-media', 'url', 'link', 'youtube', 'cloud', 'cloud_storage'])

const SURFACE_SOURCES: Record<string, SourceKind> = {
  'pick-file': 'upload',
  'cloud-import': 'link',
  'social-media': 'link',
  'meeting-live': 'meeting',
}

/** A recording whose media has only been uploaded waits for nothing. */
const STAGE_OF_MEDIA: Partial<Record<MediaStatus, WorkingStage>> = {
  uploading: 'uploading',
  queued: 'queued',
  processing: 'transcribing',
}

/** "Speaker A", "B", "B2" and what live recorders write for a voice that is still unknown. */
const PLACEHOLDER_SPEAKER = /^(?:speaker[\s_]*)?(?:[a-z]\d*|\d+|unknown|tbd\d*|pending\d*)$/i
/** Written so after "Speaker Z". "Speaker Li" may be a person. */
const TWENTY_SEVENTH_SPEAKER = /^Speaker [A-Z]{2}$/

export function sourceKind(sourceType: string | null | undefined, processingMode?: string | null): SourceKind {
  const type = sourceType?.toLowerCase() ?? ''
  if (type === 'extension' || type.includes('meeting')) return 'meeting'
  if (LINK_SOURCES.has(type)) return 'link'
  if (type === 'upload') return 'upload'
  if (processingMode === 'offline') return 'mic'
  return type === 'live' ? 'live' : 'upload'
}

export function localSourceKind(surface: string | null | undefined): SourceKind {
  return SURFACE_SOURCES[surface ?? ''] ?? 'mic'
}

export function isPlaceholderSpeaker(name: string): boolean {
  return PLACEHOLDER_SPEAKER.test(name.trim()) || TWENTY_SEVENTH_SPEAKER.test(name.trim())
}

/** One person, however their name was written: as People tells names apart. */
export function personKey(name: string): string {
  return foldWords(name) || name.trim()
}

/** Who spoke, then who was only invited. */
export function rowPeople({
  speakerNames,
  attendeeNames,
}: Pick<Transcript, 'speakerNames' | 'attendeeNames'>): string[] {
  const speakers = namesOf(speakerNames).filter((name) => !isPlaceholderSpeaker(name))
  const attendees = peopleAttendees(namesOf(attendeeNames))
    .map((attendee) => attendeeName(attendee) ?? attendee)
    .filter((name) => /[\p{L}\p{N}]/u.test(name))
  const byKey = new Map<string, string>()
  for (const name of [...speakers, ...attendees]) if (!byKey.has(personKey(name))) byKey.set(personKey(name), name)
  return [...byKey.values()]
}

/** For the choices of a filter: the most frequent first. */
export function peopleByCount(items: readonly LibraryItem[], locale: string): { name: string; count: number }[] {
  const people = new Map<string, { name: string; count: number }>()
  for (const item of items) {
    for (const name of item.people) {
      const key = personKey(name)
      const person = people.get(key) ?? { name, count: 0 }
      person.count += 1
      people.set(key, person)
    }
  }
  const { compare } = new Intl.Collator(locale)
  return [...people.values()].sort((a, b) => b.count - a.count || compare(a.name, b.name))
}

/** Transcripts come first, as they hide the work and the upload that they came from. */
export function buildLibraryItems(sources: LibrarySources, names: LibraryNames): LibraryItem[] {
  const seenMedia = new Set<string>()
  const seenSessions = new Set<string>()
  const keys = new Set<string>()
  const items: LibraryItem[] = []

  for (const row of sources.transcripts) {
    if (!row.id) continue
    const item = madeOnce(row, names)
    // A file that was transcribed here once more has the files of its earlier recording in the account.
    items.push(keys.has(item.key) ? { ...item, key: row.id } : item)
    keys.add(item.key)
    for (const id of [row.mediaId, row.sentSoundId]) if (id) seenMedia.add(id)
    if (row.sessionId) seenSessions.add(row.sessionId)
  }
  for (const session of sources.sessions) {
    const media = mediaOf(session)
    if (!session.id || seenSessions.has(session.id) || media.some((id) => seenMedia.has(id))) continue
    for (const id of media) seenMedia.add(id)
    const item = itemFromSession(session, names)
    if (item) items.push(item)
  }
  for (const upload of sources.uploads ?? []) {
    if (!upload.mediaId || !seenMedia.has(upload.mediaId)) items.push(itemFromUpload(upload))
  }
  return items
}

export function mediaOf({ audio_media_id, video_media_id }: WorkSession): string[] {
  return [audio_media_id, video_media_id].filter((id): id is string => Boolean(id))
}

export function hasTranscript({ has_transcript, transcript_id }: WorkSession): boolean {
  return has_transcript || Boolean(transcript_id)
}

/** What the cloud is doing for it, if anything. */
export function workingStage(session: WorkSession): WorkingStage | null {
  if (hasTranscript(session) || hasFailed(session)) return null
  return STAGE_OF_MEDIA[session.media_status ?? 'completed'] ?? null
}

export function hasFailed({ media_status, status }: WorkSession): boolean {
  return media_status === 'failed' || status?.toLowerCase() === 'failed'
}

/** A read of the list keeps the rows that have not changed, and so their items: with 10,000 of them that is most of the work. */
const itemsByNames = new WeakMap<LibraryNames, WeakMap<Transcript, LibraryItem>>()

export function madeOnce(row: Transcript, names: LibraryNames): LibraryItem {
  const items = itemsByNames.get(names) ?? new WeakMap<Transcript, LibraryItem>()
  itemsByNames.set(names, items)
  const item = items.get(row) ?? itemFromTranscript(row, names)
  items.set(row, item)
  return item
}

/** An idle moment may last 50 ms, and a key that is pressed meanwhile would wait for its end. */
const LONGEST_WORK_MS = 5

/** Returns what stops it. */
export function eachWhenIdle<Item>(items: readonly Item[], work: (item: Item) => unknown): () => void {
  const left = items.values()
  let request = requestIdleCallback(workOnSome)
  function workOnSome(idle: IdleDeadline) {
    const end = Math.max(1, idle.timeRemaining() - LONGEST_WORK_MS)
    while (idle.timeRemaining() > end) {
      const { done, value } = left.next()
      if (done) return
      work(value)
    }
    request = requestIdleCallback(workOnSome)
  }
  return () => cancelIdleCallback(request)
}

function itemFromTranscript(row: Transcript, names: LibraryNames): LibraryItem {
  const { here, onlyHere } = copiesOf(row)
  const isLocal = onlyHere !== null
  return {
    key: here ? localIdOf(here) : row.id,
    transcriptId: row.id,
    mediaId: row.mediaId || null,
    sessionId: row.sessionId || null,
    name: names.transcript(row),
    createdAt: startOfRow(row)?.toISOString() ?? '',
    duration: row.keptDuration ?? (Number.isFinite(row.duration) ? row.duration : null),
    source: isLocal ? localSourceKind(row.surface) : sourceKind(row.sourceType, row.processingMode),
    collections: row.projects ?? [],
    kept: keptWhere(row, isLocal),
    isLocal,
    isTranscribedHere: !isLocal && here !== null && row.processingMode === 'offline',
    isShared: row.isShared,
    sharedByName: row.sharedByName,
    summary: oneLine(row.oneLinerSummary || withoutMarks(row.summaryMarkdown ?? '')),
    people: rowPeople(row),
    status: statusOf(row, isLocal),
  }
}

function keptWhere({ syncScope }: Transcript, isLocal: boolean): KeptWhere {
  if (isLocal) return 'computer'
  return !syncScope || syncScope === 'everything' || syncScope === 'audio' ? 'cloud' : 'text'
}

function statusOf({ syncTransient, status, mediaId }: Transcript, isLocal: boolean): LibraryStatus {
  if (syncTransient === 'syncing' || syncTransient === 'pending') return working('syncing')
  if (syncTransient === 'waiting') return { tone: 'offline' }
  if (syncTransient === 'failed') return { tone: 'failed', reason: 'sync', canRetry: false }
  if (status === 'transcribing' || status === 'pending') return working('transcribing')
  if (status !== 'failed') return READY
  return isLocal
    ? { tone: 'failed', reason: 'local', canRetry: false }
    : { tone: 'failed', reason: 'transcription', canRetry: Boolean(mediaId) }
}

function itemFromSession(session: WorkSession, names: LibraryNames): LibraryItem | null {
  if (session.id.startsWith(LOCAL_ID_PREFIX) || hasTranscript(session)) return null
  const [mediaId = null] = mediaOf(session)
  const stage = workingStage(session)
  const progress = stage === 'queued' ? null : (session.cloud_upload_progress_percent ?? null)
  const status: LibraryStatus | null = hasFailed(session)
    ? { tone: 'failed', reason: 'transcription', canRetry: mediaId !== null }
    : stage
      ? working(stage, progress)
      : null
  if (!status) return null
  return {
    ...blankItem,
    key: `session:${session.id}`,
    mediaId,
    sessionId: session.id,
    name: names.session(session),
    createdAt: session.created_at,
    duration: session.duration_sec && session.duration_sec > 0 ? session.duration_sec : null,
    source: sourceKind(session.source_type),
    status,
  }
}

function itemFromUpload({ id, mediaId, name, startedAt, source, phase, progress }: WindowUpload): LibraryItem {
  const status = phase === 'sending' ? working('uploading', progress) : working('transcribing')
  return { ...blankItem, key: `upload:${id}`, mediaId, name, createdAt: startedAt, source, status }
}

const blankItem = {
  transcriptId: null,
  sessionId: null,
  duration: null,
  collections: [],
  kept: 'cloud',
  isLocal: false,
  isTranscribedHere: false,
  isShared: false,
  sharedByName: null,
  summary: '',
  people: [],
} satisfies Partial<LibraryItem>

function working(stage: WorkingStage, progress: number | null = null): LibraryStatus {
  return { tone: 'working', stage, progress }
}

/** Filters, sorting and days each ask 10,000 items for it. */
const dates = new WeakMap<object, Date | null>()

/** When it was made; none for a row whose date can't be read. */
export function dateOf(item: Pick<LibraryItem, 'createdAt'>): Date | null {
  const known = dates.get(item)
  if (known !== undefined) return known
  const date = parseDate(item.createdAt)
  dates.set(item, date)
  return date
}

function namesOf(list: unknown): string[] {
  return textsOf(list).map(collapseSpaces).filter(Boolean)
}

/** More than any row can show; the rest would only be laid out and read aloud. */
const MOST_CHARACTERS = 300

function oneLine(text: string): string {
  return collapseSpaces(text).slice(0, MOST_CHARACTERS)
}

function withoutMarks(markdown: string): string {
  return stripMarkdown(markdown.slice(0, 4 * MOST_CHARACTERS).replace(/^#.*$/gm, ''))
}
