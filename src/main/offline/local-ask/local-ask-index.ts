/**
 * Keeps the passages of one person's recordings up to date. It runs in a worker process: an hour of speech takes some
 * 20 ms to read and to index, and somebody may have thousands.
 */

import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import type { NotesRow } from '@bridge/namespaces/notes'
import type { LocalActionItem, OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import {
  type CachedTranscriptFacts,
  getCachedTranscriptDetail,
  listCachedTranscriptFacts,
} from '@main/database/cache/cached-transcripts'
import { readLocalActionItems } from '@main/database/local/action-items'
import { getLocalEnrichment, listEnrichmentVersions } from '@main/database/local/enrichment'
import { listNotesOfTranscript, listNotesVersions } from '@main/database/meetings/meeting-notes'
import type { Db } from '@main/database/statements'
import { listLocalAndPendingSync } from '@main/database/sync/pending-sync'
import { readFileVersion } from '@main/offline/recordings/file-version'
import { listArrivedRecordings } from '@main/offline/recordings/here'
import { cleanLocalTitle } from '@main/offline/recordings/names'
import {
  cloudDetailPassages,
  cloudDetailSpeakers,
  type Passage,
  readPassageLines,
  stagingPassages,
  textToPassages,
} from '@shared/ask/passages'
import type { StagingId, UserId } from '@shared/ids'
import { parseJson } from '@shared/json'
import { stripAiMarkers } from '@shared/notes/ai-markers'
import { nameFromFile } from '@shared/recordings/file-name'
import { localIdOf, localStagingIdOf } from '@shared/recordings/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { nameSpeakersInText, namesInWriting, readSpeakerNames, type SpeakerNames } from '@shared/speakers/names'
import { ownNotesForSummary } from '@shared/summary/write-up'
import { SECOND } from '@shared/time/durations'
import { deleteForeignCloudSources, deleteSource, listSignatures, type Source, storeSource } from './passage-store'

/** Another way of cutting or indexing makes all passages anew. */
const VERSION = 'v4'
/** A recording that comes while thousands are being read has its turn after so long. */
const ROUND_MS = 3 * SECOND

/**
 * What is known of a recording without reading its words. The signature decides whether the stored
 * passages still hold, and the costly `read` is called only when they don't.
 */
interface SourcePlan extends Omit<Source, 'title' | 'people'> {
  read(): Promise<Contents>
}

interface Contents {
  title: string | null
  /**
   * The speakers, and also the invited when the transcript file here was read.
   */
  people: string[]
  /** Null when they can't be read. */
  passages: Passage[] | null
}

interface RefreshOptions {
  /** The application's own database, which is only read. */
  library: Db
  /** Of the transcripts. */
  folder: string
  /**
   * Looked at between recordings, so one that is being read is still stored.
   */
  signal?: AbortSignal
}

/** Newest first, until every recording is up to date or the signal fires. */
export async function refreshLocalAskIndex(
  db: Db,
  userId: UserId,
  { library, folder, signal }: RefreshOptions,
): Promise<void> {
  deleteForeignCloudSources(db, userId)
  let isDone = false
  while (!isDone && !signal?.aborted) {
    // Every round plans anew, so that recordings which came, changed or went during the last one
    // are noticed. What that round stored has a matching signature by now and is not read again.
    const plans = await planSources(library, userId, folder)
    const signatures = listSignatures(db, userId)
    const outdated = plans.filter(({ recordingId, signature }) => signatures.get(recordingId) !== signature)
    // Must follow the comparison above, because it empties the map of all planned recordings. The
    // ids that remain are stored but no longer planned, and their passages are deleted.
    for (const { recordingId } of plans) signatures.delete(recordingId)
    for (const recordingId of signatures.keys()) deleteSource(db, userId, recordingId)

    const roundEnd = performance.now() + ROUND_MS
    // A recording without a date counts as the oldest and comes last.
    outdated.sort((a, b) => (b.recordedAt ?? 0) - (a.recordedAt ?? 0))
    while (outdated.length > 0 && performance.now() < roundEnd && !signal?.aborted) {
      const [{ read, ...source }] = outdated.splice(0, 1) as [SourcePlan]
      const { title, people, passages } = await read()
      // The signature dates from the plan, before the words were read. If the file changes in
      // between, the next plan arrives at another signature and the recording is read again.
      storeSource(db, userId, { ...source, title, people }, passages)
      // A search that came meanwhile goes first.
      await setImmediate()
    }
    // Stays false when the time of the round or the signal left work over, so an interrupted
    // refresh also skips the checkpoint below.
    isDone = outdated.length === 0
  }
  // The write-ahead log still holds what was deleted. No other process has this file open.
  if (isDone) db.pragma('wal_checkpoint(TRUNCATE)')
}

/** Every recording whose words are on this computer, outside the Trash. */
async function planSources(db: Db, userId: UserId, folder: string): Promise<SourcePlan[]> {
  // A recording that is in the account's trash is no longer listed.
  const listed = new Map(listCachedTranscriptFacts(db, userId).map((facts) => [facts.id, facts]))
  const rows = listLocalAndPendingSync(db, userId)
  // Leads from the id in the account to the id on this computer. The recordings found by
  // listArrivedRecordings are added and win over an entry with the same key.
  const arrived = new Map(rows.map((row) => [row.server_transcript_id, row.client_staging_id]))
  for (const { transcriptId, clientStagingId } of await listArrivedRecordings(db, userId, folder)) {
    arrived.set(transcriptId, clientStagingId)
  }
  // The ids here of all listed recordings. A recording that is both listed and in `rows` is left
  // out of `onlyHere`, so it is indexed once, as a cloud source. A listed one without a copy here
  // adds undefined, which matches no row.
  const inAccount = new Set([...listed.keys()].map((id) => arrived.get(id)))
  const onlyHere = rows.filter(({ client_staging_id: stagingId }) => !inAccount.has(stagingId))
  const summaries = listEnrichmentVersions(db)
  const notes = listNotesVersions(db)
  const library: Library = {
    db,
    userId,
    folder,
    // Looks up versions that were listed once for all recordings, so that a plan needs no query of
    // its own and no text. The order is fixed, since the signature depends on it.
    writtenAbout: (stagingId, transcriptId) => [
      stagingId && summaries.get(stagingId),
      stagingId && notes.get(localStagingIdOf(stagingId)),
      transcriptId && notes.get(transcriptId),
    ],
  }
  const plans = await Promise.all([
    ...onlyHere.map((row) => planLocal(row, library)),
    ...[...listed.values()].map((facts) => planCloud(facts, arrived.get(facts.id) ?? null, library)),
  ])
  return plans.filter((plan) => plan !== null)
}

interface Library {
  db: Db
  userId: UserId
  folder: string
  /** Changes with the summary and the notes that are here. */
  writtenAbout(stagingId: StagingId | null, transcriptId?: string): (string | null | undefined)[]
}

/**
 * For a recording that the account does not list. The signature covers the version of the
 * transcript file, the file name and the versions of the summary and the notes, so a change in one
 * of them leads to a new reading.
 */
async function planLocal(row: OfflineSyncRow, library: Library): Promise<SourcePlan> {
  const { client_staging_id: stagingId, source_filename: fileName, created_at, duration_seconds } = row
  const { db, userId, folder, writtenAbout } = library
  return {
    recordingId: localIdOf(stagingId),
    stagingId,
    origin: 'local',
    recordedAt: created_at,
    durationSeconds: duration_seconds,
    signature: signatureOf(await readFileVersion(pathOf(folder, stagingId)), fileName, writtenAbout(stagingId)),
    async read() {
      // The names from the transcript are also put into the summary and the action items, so that
      // these speak of the same people as the passages.
      const { title, people, passages, names } = await readTranscript(folder, stagingId)
      const summary = getLocalEnrichment(db, stagingId)
      const written = [
        ...summaryPassages(summary?.summaryMarkdown, readLocalActionItems(summary?.parsedActionItems, names), names),
        ...notesPassages(listNotesOfTranscript(db, userId, localStagingIdOf(stagingId))),
      ]
      // Null passages stay null even if there are notes or a summary, so that storeSource can tell
      // an unreadable transcript from one without words.
      return {
        title: title ?? cleanLocalTitle(nameFromFile(fileName)),
        people,
        passages: passages && [...passages, ...written],
      }
    },
  }
}

/** The account's words and title count. A transcript that was never loaded is read from the copy here, if there is one. */
async function planCloud(
  facts: CachedTranscriptFacts,
  stagingId: StagingId | null,
  { db, userId, folder, writtenAbout }: Library,
): Promise<SourcePlan | null> {
  const { id, title, summaryMarkdown, createdAt, duration, detailCachedAt } = facts
  // With neither cached words nor a copy here there is nothing to read, and planSources drops the
  // null.
  if (detailCachedAt === null && !stagingId) return null
  // The time of caching stands for the account's words. Only when they were never loaded does the
  // version of the file here take its place.
  const version = detailCachedAt ?? (stagingId && (await readFileVersion(pathOf(folder, stagingId))))
  // A missing or malformed creation date parses to NaN, which `|| null` turns into null.
  return {
    recordingId: id,
    stagingId,
    origin: 'cloud-cache',
    recordedAt: Date.parse(createdAt ?? '') || null,
    durationSeconds: duration,
    signature: signatureOf(version, stagingId, title, summaryMarkdown, writtenAbout(stagingId, id)),
    async read() {
      const detail = detailCachedAt === null ? null : getCachedTranscriptDetail(db, userId, id)
      const loaded = detail ? cloudDetailPassages(detail) : []
      // The copy here is also read when the account's detail was loaded but yields no passages.
      const here = loaded.length === 0 && stagingId ? await readTranscript(folder, stagingId) : null
      // Null if the copy here can't be read, and then the summary and the notes are held back as
      // well.
      const said = here ? here.passages : loaded
      const names = here?.names ?? namesInWriting(cloudDetailSpeakers(detail ?? {}))
      // Notes may be kept under the id in the account or under the local one, so both are asked.
      const notes = [id, ...(stagingId ? [localStagingIdOf(stagingId)] : [])]
      const written = [
        ...summaryPassages(summaryMarkdown, readLocalActionItems(detail?.actionItems), names),
        ...notesPassages(notes.flatMap((key) => listNotesOfTranscript(db, userId, key))),
      ]
      return { title, people: here?.people ?? speakersOf(loaded), passages: said && [...said, ...written] }
    },
  }
}

function summaryPassages(
  markdown: string | null | undefined,
  actionItems: LocalActionItem[],
  names: SpeakerNames,
): Passage[] {
  // An item with the owner Ann, the action `send the plan` and the due date Friday becomes `- Ann:
  // send the plan (Friday)`. A missing owner or date is left out with its punctuation.
  const items = actionItems.map(
    ({ action, owner, due }) => `- ${owner ? `${owner}: ` : ''}${action}${due ? ` (${due})` : ''}`,
  )
  // Cut as two separate texts, so that no passage runs from the summary into the action items.
  const texts = [markdown ?? '', items.length > 0 ? ['Action items:', ...items].join('\n') : '']
  return texts.flatMap((text) => textToPassages(nameSpeakersInText(text, names), 'summary'))
}

/** What the person typed, then what else stands in the notes that a model has worked out. */
function notesPassages(rows: NotesRow[]): Passage[] {
  const lines = rows
    .flatMap(({ raw_content: own, enhanced_content: enhanced }) => [own, stripAiMarkers(enhanced ?? '')])
    .flatMap((text) => ownNotesForSummary(text).split('\n'))
  // Enhanced notes may repeat lines that the person typed. The set keeps the first of equal lines
  // in its place, so the typed line stays and the repeated one goes. Repeated blank lines shrink
  // to one in the same way.
  return textToPassages([...new Set(lines)].join('\n'), 'notes')
}

/**
 * Equal facts in the same order give an equal signature. In the JSON array undefined becomes null,
 * so a missing summary and a null one count as the same. With VERSION at the front, a new version
 * makes every stored signature differ.
 */
function signatureOf(...facts: unknown[]): string {
  return createHash('sha1')
    .update(JSON.stringify([VERSION, ...facts]))
    .digest('base64')
}

async function readTranscript(folder: string, stagingId: StagingId): Promise<Contents & { names: SpeakerNames }> {
  // A missing or unreadable file counts as no text, so that one such recording does not end the
  // whole refresh.
  const text = await readFile(pathOf(folder, stagingId), 'utf8').catch(() => null)
  const file = parseJson(text) as StagingTranscript | undefined
  // The cast above checks nothing, so each list is tested before use. A file without a list of
  // segments gives null, which means unreadable.
  const passages = Array.isArray(file?.segments) ? stagingPassages(file) : null
  const invited = Array.isArray(file?.attendees) ? file.attendees : []
  return {
    title: cleanLocalTitle(file?.title),
    people: [...speakersOf(passages ?? []), ...invited],
    passages,
    names: readSpeakerNames(file?.speakerNames),
  }
}

function speakersOf(passages: readonly Passage[]): string[] {
  // Each speaker once, in the order in which they first speak.
  return [...new Set(passages.flatMap(readPassageLines).map(({ speaker }) => speaker))]
}

function pathOf(folder: string, stagingId: StagingId): string {
  return join(folder, `${stagingId}.json`)
}
