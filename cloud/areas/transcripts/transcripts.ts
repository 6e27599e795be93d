import { randomUUID } from 'node:crypto'
import { COLLECTION_LABELS_SQL } from '@cloud/areas/collections/collections'
import type { Store } from '@cloud/store/store'
import { parseTexts } from '@cloud/store/stored-json'
import type { TranscriptDetail, TranscriptListItem, TranscriptStatus, TranscriptTrim } from '@shared/cloud/transcripts'
import { cleanSpeakerName } from '@shared/speakers/names'
import { namesOfWhoSpeaks, typedSegmentSpeakerName } from '@shared/speakers/segment-speakers'
import { cutsOffWords, uncutText } from './cut-text'
import { type ContentRow, detailOf, listItemOf, type TranscriptRow } from './replies'
import { parseSegments, parseSpeakers } from './stored-content'

export type NewTranscript = Pick<
  TranscriptDetail,
  | 'sessionId'
  | 'mediaId'
  | 'status'
  | 'language'
  | 'processingMode'
  | 'syncScope'
  | 'oneLinerSummary'
  | 'summaryMarkdown'
  | 'suggestedTranscriptName'
  | 'attendeeNames'
  | 'topicLabels'
  | 'speakers'
  | 'segments'
  | 'actionItems'
>

/** A place in the list. It names a row's values, not the row, so it holds when rows come and go meanwhile. */
export type ListPosition = Pick<TranscriptListItem, 'createdAt' | 'sessionId'>

/** Sorts before every ISO time in a list that runs from new to old. */
const TOP_OF_LIST: ListPosition = { createdAt: '~', sessionId: '' }

/** A value of `has_uncut_summary`. What was cut off before the recording came to the account, no undo here brings back. */
const UNCUT_FOR_GOOD = 2

const RECIPIENTS_SQL = `(
  SELECT json_group_array(json_object(
    'id', recipient.id, 'email', recipient.email, 'status', iif(confirmed_at IS NULL, 'invited', 'accepted')))
  FROM transcript_recipients AS recipient LEFT JOIN users USING (email)
  WHERE transcript_id = transcripts.id
)`

const COLUMNS = `
  transcripts.*, name, source_type, duration_sec, created_at, updated_at, ${COLLECTION_LABELS_SQL} AS collections_json,
  (SELECT end_sec - start_sec FROM transcript_trims WHERE transcript_id = transcripts.id) AS kept_sec,
  EXISTS (
    SELECT 1 FROM transcript_notes AS notes
    WHERE notes.transcript_id = transcripts.id AND (content_markdown <> '' OR enhanced_content IS NOT NULL)
  ) AS has_notes,
  (SELECT count(*) FROM screenshots WHERE screenshots.session_id = session.id) AS screenshot_count,
  user_id, (SELECT coalesce(display_name, full_name, email) FROM users WHERE id = user_id) AS owner_name,
  EXISTS (SELECT 1 FROM transcript_links AS link WHERE transcript_id = transcripts.id AND enabled) AS is_link_shared,
  ${RECIPIENTS_SQL} AS recipients_json`
const TABLES = 'work_sessions AS session JOIN transcripts ON transcripts.session_id = session.id'
const IS_READABLE = `(
  user_id = :userId OR transcripts.id IN (SELECT transcript_id FROM shared_transcripts WHERE viewer_id = :userId)
)`

export function insertTranscript(store: Store, transcript: NewTranscript): string {
  const id = randomUUID()
  store.transaction(() => {
    store.run(
      `INSERT INTO transcripts (id, session_id, media_id, status, language, processing_mode, sync_scope, one_liner,
                                summary_markdown, suggested_name, speakers_json, typed_names_json, attendees_json,
                                topics_json)
       VALUES (:id, :sessionId, :mediaId, :status, :language, :processingMode, :syncScope, :oneLinerSummary,
               :summaryMarkdown, :suggestedTranscriptName, :speakers, :typedNames, :attendees, :topics)`,
      {
        ...transcript,
        id,
        speakers: JSON.stringify(transcript.speakers),
        typedNames: typedNamesJson(transcript.segments),
        attendees: JSON.stringify(transcript.attendeeNames),
        topics: JSON.stringify(transcript.topicLabels),
      },
    )
    store.run(
      'INSERT INTO transcript_contents (transcript_id, segments_json, action_items_json) VALUES (?, ?, ?)',
      id,
      JSON.stringify(transcript.segments),
      JSON.stringify(transcript.actionItems),
    )
  })
  return id
}

/** What is known of a recording beside its words, in place of what was. */
export function describeTranscript(
  store: Store,
  id: string,
  transcript: Pick<
    NewTranscript,
    | 'syncScope'
    | 'oneLinerSummary'
    | 'summaryMarkdown'
    | 'suggestedTranscriptName'
    | 'attendeeNames'
    | 'topicLabels'
    | 'actionItems'
  >,
): void {
  store.run(
    `UPDATE transcripts
     SET sync_scope = :syncScope, one_liner = :oneLinerSummary, summary_markdown = :summaryMarkdown,
         suggested_name = :suggestedTranscriptName, attendees_json = :attendees, topics_json = :topics
     WHERE id = :id`,
    {
      id,
      syncScope: transcript.syncScope,
      oneLinerSummary: transcript.oneLinerSummary,
      summaryMarkdown: transcript.summaryMarkdown,
      suggestedTranscriptName: transcript.suggestedTranscriptName,
      attendees: JSON.stringify(transcript.attendeeNames),
      topics: JSON.stringify(transcript.topicLabels),
    },
  )
  const actionItems = JSON.stringify(transcript.actionItems)
  store.run('UPDATE transcript_contents SET action_items_json = ? WHERE transcript_id = ?', actionItems, id)
}

export function setTranscriptText(
  store: Store,
  id: string,
  {
    segments,
    speakers,
    ...facts
  }: Pick<TranscriptDetail, 'segments' | 'speakers' | 'status' | 'language' | 'speechModel'>,
): void {
  store.transaction(() => {
    store.run(
      `UPDATE transcripts SET status = :status, language = :language, speech_model = :speechModel, speakers_json = :speakers
       WHERE id = :id`,
      { ...facts, id, speechModel: facts.speechModel ?? null, speakers: JSON.stringify(speakers) },
    )
    storeSegments(store, id, segments)
  })
}

/** `speakerNames` go by label. */
export function setTranscriptPeople(
  store: Store,
  id: string,
  { attendeeNames, speakerNames }: { attendeeNames: string[]; speakerNames: Record<string, string> },
): void {
  const names = new Map(Object.entries(speakerNames))
  const { speakers_json } = store.one<{ speakers_json: string }>(
    'SELECT speakers_json FROM transcripts WHERE id = ?',
    id,
  )
  const speakers = parseSpeakers(speakers_json).map((speaker) => ({
    ...speaker,
    displayName: cleanSpeakerName(names.get(speaker.label)) || speaker.displayName,
  }))
  store.run('UPDATE transcripts SET attendees_json = ? WHERE id = ?', JSON.stringify(attendeeNames), id)
  setSpeakers(store, id, speakers)
}

export function setSpeakers(store: Store, id: string, speakers: TranscriptDetail['speakers']): void {
  store.run('UPDATE transcripts SET speakers_json = ? WHERE id = ?', JSON.stringify(speakers), id)
}

/** The words that are shown were changed, and nothing else. What a trim leaves out stays beside them. */
export function setSegments(store: Store, id: string, segments: TranscriptDetail['segments']): void {
  store.transaction(() => {
    const trim = getTrim(store, id)
    storeSegments(store, id, trim ? uncutText(getWholeSegments(store, id), trim, segments) : segments)
  })
}

export function getTrim(store: Store, id: string) {
  return store.get<Pick<TranscriptTrim, 'startSec' | 'endSec' | 'trimmedAt'>>(
    `SELECT start_sec AS startSec, end_sec AS endSec, trimmed_at AS trimmedAt
     FROM transcript_trims WHERE transcript_id = ?`,
    id,
  )
}

/** Also those that a trim leaves out. */
export function getWholeSegments(store: Store, id: string): TranscriptDetail['segments'] {
  const sql = 'SELECT segments_json FROM transcript_contents WHERE transcript_id = ?'
  return parseSegments(store.one<{ segments_json: string }>(sql, id).segments_json)
}

function storeSegments(store: Store, id: string, segments: TranscriptDetail['segments']): void {
  store.run('UPDATE transcript_contents SET segments_json = ? WHERE transcript_id = ?', JSON.stringify(segments), id)
  store.run('UPDATE transcripts SET typed_names_json = ? WHERE id = ?', typedNamesJson(segments), id)
  store.run(
    'UPDATE work_sessions SET updated_at = now() WHERE id = (SELECT session_id FROM transcripts WHERE id = ?)',
    id,
  )
}

/** The user's recordings in which a line was given to somebody by name. */
export function listWithTypedNames(store: Store, userId: string): string[] {
  const sql = `
    SELECT transcripts.id FROM ${TABLES}
    WHERE user_id = ? AND typed_names_json <> '[]' AND deleted_at IS NULL AND sync_scope NOT IN ('private', 'local')`
  return store.all<{ id: string }>(sql, userId).map(({ id }) => id)
}

/** For lines that were given to somebody by name. False when none of them has such a name. */
export function renameOnLines(store: Store, id: string, isMeant: (name: string) => boolean, name: string): boolean {
  const sql = 'SELECT typed_names_json FROM transcripts WHERE id = ?'
  if (!parseTexts(store.one<{ typed_names_json: string }>(sql, id).typed_names_json).some(isMeant)) return false
  const segments = getWholeSegments(store, id).map((line) =>
    isMeant(typedSegmentSpeakerName(line) ?? '') ? { ...line, speakerOverride: name } : line,
  )
  storeSegments(store, id, segments)
  return true
}

/** Without names of voices, only those that were typed for lines are left. */
function typedNamesJson(segments: TranscriptDetail['segments']): string {
  return JSON.stringify(namesOfWhoSpeaks(segments, {}))
}

export function setSummary(
  store: Store,
  id: string,
  { oneLiner, markdown }: { oneLiner: string | null; markdown: string | null },
): void {
  store.run('UPDATE transcripts SET one_liner = ?, summary_markdown = ? WHERE id = ?', oneLiner, markdown, id)
}

/** False when there was one already. */
export function setSummaryIfMissing(store: Store, id: string, markdown: string): boolean {
  const sql = 'UPDATE transcripts SET summary_markdown = ? WHERE id = ? AND summary_markdown IS NULL'
  return store.run(sql, markdown, id) > 0
}

/**
 * Keeps whether a new summary may tell of words that are cut off now. `readTrim` is the `trimmedAt` of the words that it
 * was written from, null for the whole recording. `isForGood`: its computer had cut words off before it sent the others.
 */
export function markUncutSummary(store: Store, id: string, readTrim: string | null, isForGood = false): void {
  const trim = getTrim(store, id)
  const isUncut = trim !== undefined && trim.trimmedAt !== readTrim && cutsOffWords(getWholeSegments(store, id), trim)
  const mark = isForGood ? UNCUT_FOR_GOOD : Number(isUncut)
  store.run('UPDATE transcripts SET has_uncut_summary = ? WHERE id = ?', mark, id)
}

/** After a trim or its undo. */
export function markSummaryAgain(store: Store, id: string): void {
  const sql = 'SELECT has_uncut_summary AS mark FROM transcripts WHERE id = ?'
  const isForGood = store.one<{ mark: number }>(sql, id).mark === UNCUT_FOR_GOOD
  markUncutSummary(store, id, null, isForGood)
}

export function setStatusIfUnfinished(store: Store, mediaId: string, status: TranscriptStatus): void {
  store.run(`UPDATE transcripts SET status = ? WHERE media_id = ? AND status <> 'completed'`, status, mediaId)
}

/** Somebody was invited whose address is of that domain, or of a part of it. */
const HAS_GUEST_OF_COMPANY = `EXISTS (
  SELECT 1 FROM json_each(attendees_json) AS guest
  WHERE instr(lower(guest.value) || '>', '@' || :company || '>') OR instr(lower(guest.value) || '>', '.' || :company || '>')
)`

/** Changes whenever a list of recordings may have changed, whoever's it is. */
export function libraryVersionOf(store: Store): string {
  return store.get<{ version: string }>('SELECT version FROM library_version')?.version ?? randomUUID()
}

/** With those that others share with the user, newest first, without what is in the trash. */
export function listTranscripts(
  store: Store,
  userId: string,
  { limit, company, after = TOP_OF_LIST }: { limit: number; company?: string; after?: ListPosition },
): TranscriptListItem[] {
  return store
    .all<TranscriptRow>(
      `SELECT ${COLUMNS} FROM ${TABLES}
       WHERE ${IS_READABLE} AND deleted_at IS NULL AND (created_at, session.id) < (:createdAt, :sessionId)
         ${company ? `AND ${HAS_GUEST_OF_COMPANY}` : ''}
       ORDER BY created_at DESC, session.id DESC LIMIT :limit`,
      { userId, limit, ...(company && { company }), ...after },
    )
    .map((row) => listItemOf(row, userId))
}

/** The user's own finished recordings of a collection, newest first. */
export function listTranscriptsOfCollection(
  store: Store,
  userId: string,
  collectionId: string,
  { limit, offset }: { limit: number; offset: number },
): TranscriptListItem[] {
  return store
    .all<TranscriptRow>(
      `SELECT ${COLUMNS} FROM ${TABLES}
       JOIN collection_members AS member ON member.session_id = session.id
       WHERE member.collection_id = :collectionId AND user_id = :userId AND deleted_at IS NULL
       ORDER BY created_at DESC, session.id DESC LIMIT :limit OFFSET :offset`,
      { userId, collectionId, limit, offset },
    )
    .map((row) => listItemOf(row, userId))
}

/** Without its words. Undefined for one that the list does not hold. */
export function getListedTranscript(store: Store, userId: string, id: string): TranscriptListItem | undefined {
  const sql = `SELECT ${COLUMNS} FROM ${TABLES} WHERE ${IS_READABLE} AND deleted_at IS NULL AND transcripts.id = :id`
  const row = store.get<TranscriptRow>(sql, { userId, id })
  return row && listItemOf(row, userId)
}

/** The names of those that the user may read, by their ids. */
export function getTranscriptNames(store: Store, userId: string, ids: string[]): Map<string, string> {
  const rows = store.all<{ id: string; name: string }>(
    `SELECT transcripts.id, name FROM ${TABLES}
     WHERE ${IS_READABLE} AND transcripts.id IN (SELECT value FROM json_each(:ids))`,
    { userId, ids: JSON.stringify(ids) },
  )
  return new Map(rows.map(({ id, name }) => [id, name]))
}

/**
 * The user's own, or one that is shared with them. Also one in the trash: to the application, a missing transcript is one
 * that was deleted for good. `readerId` is null for whoever reads it by a link of the user.
 */
export function getTranscript(
  store: Store,
  userId: string,
  id: string,
  readerId: string | null = userId,
): TranscriptDetail | undefined {
  const row = store.get<TranscriptRow & ContentRow>(
    `SELECT ${COLUMNS}, segments_json, action_items_json, sentiment_markdown, topic_tags_json, chapters_json,
            llm_model, llm_input_tokens, llm_output_tokens,
            trim.start_sec, trim.end_sec, whole_sec, trimmed_at,
            media.status AS media_status, run_status, run_purpose, requested_at, showing, other_text_json IS NOT NULL AS has_other_text,
            (SELECT status FROM media AS video
             WHERE video.session_id = session.id AND kind = 'video' AND video.id <> media.id) AS video_status
     FROM ${TABLES}
     JOIN transcript_contents AS content ON content.transcript_id = transcripts.id
     JOIN media ON media.id = transcripts.media_id
     LEFT JOIN transcript_versions AS version ON version.media_id = media.id
     LEFT JOIN transcript_trims AS trim ON trim.transcript_id = transcripts.id
     WHERE ${IS_READABLE} AND transcripts.id = :id`,
    { userId, id },
  )
  return row && detailOf(row, readerId)
}

/** Whoever a recording is shared with may read it, and change nothing. */
export function getOwnTranscript(store: Store, userId: string, id: string): TranscriptDetail | undefined {
  const transcript = getTranscript(store, userId, id)
  return transcript?.isOwner ? transcript : undefined
}

/** Deletes the whole recording for good. False when the user has no such transcript. */
export function deleteTranscript(store: Store, userId: string, id: string): boolean {
  const sql = 'DELETE FROM work_sessions WHERE user_id = ? AND id = (SELECT session_id FROM transcripts WHERE id = ?)'
  return store.run(sql, userId, id) > 0
}

export function countFinishedTranscripts(store: Store, userId: string, recentSince: string) {
  return store.one<{ total: number; meetings: number; recent: number; recentSeconds: number }>(
    `SELECT count(*) AS total,
            count(*) FILTER (WHERE source_type LIKE '%meeting%' OR source_type IN ('extension', 'live')) AS meetings,
            count(*) FILTER (WHERE created_at > :recentSince) AS recent,
            total(duration_sec) FILTER (WHERE created_at > :recentSince) AS recentSeconds
     FROM ${TABLES}
     WHERE user_id = :userId AND deleted_at IS NULL AND status = 'completed'`,
    { userId, recentSince },
  )
}

/** Of others, who let the user read them. */
export function countSharedTranscripts(store: Store, userId: string): number {
  const sql = 'SELECT count(*) AS count FROM shared_transcripts WHERE viewer_id = ?'
  return store.one<{ count: number }>(sql, userId).count
}
