/** Puts a finished cut in the place of a recording's media, and moves the times of everything that refers to it. */
import { rm } from 'node:fs/promises'
import type { NotesRow } from '@bridge/namespaces/notes'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getLocalChaptersRow, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { changeAnswer, listAnswersAbout } from '@main/database/local/chats'
import { listLocalTranslationRawRows, replaceLocalTranslationRows } from '@main/database/local/translations'
import { changeNotesTexts, listNotesOfRecording } from '@main/database/meetings/meeting-notes'
import { type Db, transaction } from '@main/database/statements'
import { setTrimmedDuration } from '@main/database/sync/pending-sync'
import type { OwnPath } from '@main/files/own-folders'
import { type RedoBackup, readRedoBackup } from '@main/offline/recordings/redo-backup'
import { relabelSummary } from '@main/offline/recordings/relabel-writing'
import { changeStagingFile, getStagingPath, writeFileBesideTranscript } from '@main/offline/recordings/staging-file'
import { AppError } from '@shared/errors'
import { isRecord, parseJson } from '@shared/json'
import { listMoments, replaceMoments } from '@shared/live-ai/cited-moments'
import { parseNoteLineTimes, serializeNoteLineTimes } from '@shared/notes/line-times'
import { parseTimestamp, TIMESTAMP } from '@shared/notes/timestamps'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { findMovedLetters } from '@shared/speakers/carry-names'
import type { SpeakerNames } from '@shared/speakers/names'
import { momentStamp } from '@shared/time/clock'
import { type Seconds, toMilliseconds } from '@shared/time/durations'
import { clampTo, lengthOf, type TimeSpan } from '@shared/time/spans'
import { listCutMoments, trimChapters, trimStagingJson, trimTranslationRow } from './cut-transcript'
import {
  backupPathOf,
  commit,
  describeState,
  readUndoRecord,
  replaceMedia,
  restore,
  type TrimRecord,
  writeJournal,
} from './journal'
import { linesAtOldTimes, untrimTranscript } from './untrim-transcript'

type NotesTexts = Pick<NotesRow, 'raw_content' | 'enhanced_content' | 'line_times_json'>

/** After a failure the recording is as it was. */
export async function applyTrim(
  db: Db,
  row: OfflineSyncRow,
  { media, cut, kept }: { media: OwnPath; cut: OwnPath; kept: TimeSpan },
): Promise<void> {
  const id = row.client_staging_id
  const undo = await readUndoRecord(id)
  const isFirstTrim = undo === null
  // The first trim of an earlier version left them as they were, and Undo could not bring them back.
  const canMoveAnswers = isFirstTrim || undo.answers !== undefined
  const backup = backupPathOf(id, media, isFirstTrim ? '.uncut' : '.before')
  let journal: TrimRecord | undefined
  try {
    await changeStagingFile(row.staging_json_path, id, async (file) => {
      const state = await describeState(db, row, file, { path: media, backup })
      await writeJournal(id, state)
      journal = state
      await replaceMedia(media, backup, cut)
      const cutMoments = listCutMoments(file, kept)
      await trimRedoBackup(file, kept, cutMoments)
      trimRows(db, row, file, { kept, cutMoments, canMoveAnswers })
      const earlierStart = isFirstTrim ? 0 : (file.trimmedFrom ?? 0)
      const tail = Math.max(0, (file.durationSeconds || row.duration_seconds || 0) - kept.end)
      return {
        ...trimStagingJson(file, kept),
        trimmedFrom: earlierStart + kept.start,
        trimmedTail: (file.trimmedTail ?? 0) + tail,
        wordsCutAt: cutMoments.length > 0 ? new Date().toISOString() : file.wordsCutAt,
      }
    })
    if (journal) await commit(id, journal, isFirstTrim)
  } catch (error) {
    if (journal) await restore(db, row, journal)
    throw error
  }
}

/** Back to the recording before its first trim. What the person has changed since, and no trim touches, stays. */
export async function undoTrim(db: Db, row: OfflineSyncRow, record: TrimRecord): Promise<void> {
  const id = row.client_staging_id
  const redo = await readRedoBackup(id)
  const laterRedo = redo && redo.savedAt > record.savedAt ? redo : null
  let target = record
  let movedLetters: SpeakerNames = {}
  await changeStagingFile(row.staging_json_path, id, async (file) => {
    const original = parseJson(record.stagingJson) as StagingTranscript
    const start = file.trimmedFrom ?? 0
    const kept = { start, end: start + (file.durationSeconds ?? 0) }
    movedLetters = findMovedLetters(linesAtOldTimes(file, original), original.segments)
    target = {
      ...record,
      stagingJson: JSON.stringify(untrimTranscript(file, original, laterRedo?.kind === 'transcript')),
      notes: listNotesOfRecording(db, row.user_id, id).map(({ meeting_session_id, ...notes }) => {
        const earlier = record.notes.find((each) => each.meeting_session_id === meeting_session_id)
        return { meeting_session_id, ...untrimNotes(notes, earlier, kept) }
      }),
      // A trim of an earlier version has not moved them.
      answers:
        record.answers &&
        listAnswersAbout(db, row.user_id, id).map((answer) => {
          const moments = listMoments(answer.content).map((time) => time + kept.start)
          return record.answers?.find((each) => each.id === answer.id) ?? { id: answer.id, moments }
        }),
      // A summary that was redone since can still be brought back. The chapters and notes beside it have the times of the trim.
      redoBackup:
        laterRedo?.kind === 'summary'
          ? JSON.stringify({ ...laterRedo, chapters: undefined, notes: undefined })
          : record.redoBackup,
    }
    await writeJournal(id, target)
    return null
  })
  try {
    await restore(db, row, target)
  } catch (error) {
    // Nothing has changed yet, so a later start must not undo the trim unasked.
    if (await readUndoRecord(id)) await rm(getStagingPath(id, '.trimming'), { force: true })
    throw error
  }
  // The chapters are back as they were.
  relabelSummary(db, id, movedLetters)
}

function trimRows(
  db: Db,
  row: OfflineSyncRow,
  file: StagingTranscript,
  { kept, cutMoments, canMoveAnswers }: { kept: TimeSpan; cutMoments: Seconds[]; canMoveAnswers: boolean },
): void {
  const { user_id: userId, client_staging_id: id } = row
  transaction(db, () => {
    // It refuses a recording that was sent on its way to the cloud while it was being cut.
    if (!setTrimmedDuration(db, userId, id, lengthOf(kept))) {
      throw new AppError('SYNCING', 'The recording is no longer kept on this computer alone')
    }
    const chapters = getLocalChaptersRow(db, id)
    if (chapters) restoreLocalChaptersRow(db, id, trimChaptersRow(chapters, kept, cutMoments))
    const translations = listLocalTranslationRawRows(db, userId, id)
    replaceLocalTranslationRows(
      db,
      userId,
      id,
      translations.map((translation) => trimTranslationRow(translation, file, kept)),
    )
    for (const notes of listNotesOfRecording(db, userId, id)) {
      changeNotesTexts(db, notes.meeting_session_id, trimNotes(notes, kept))
    }
    for (const { id: answerId, content } of canMoveAnswers ? listAnswersAbout(db, userId, id) : []) {
      const moments = listMoments(content).map((time) => clampTo(kept, time) - kept.start)
      if (moments.length > 0) changeAnswer(db, answerId, replaceMoments(content, moments))
    }
  })
}

/** The way back from an earlier redo must lead to lines that fit the cut recording. */
async function trimRedoBackup(file: StagingTranscript, kept: TimeSpan, cutMoments: Seconds[]): Promise<void> {
  const backup = await readRedoBackup(file.clientStagingId)
  if (!backup) return
  const names = Object.keys(backup.fields)
  const { durationSeconds, clientStagingId } = file
  const saved: StagingTranscript = { clientStagingId, durationSeconds, segments: [], ...backup.fields }
  const trimmed = trimStagingJson(saved, kept)
  const fields = Object.fromEntries(Object.entries(trimmed).filter(([name]) => names.includes(name)))
  const chapters = backup.chapters && trimChaptersRow(backup.chapters, kept, cutMoments)
  const translations = backup.translations?.map((row) => trimTranslationRow(row, saved, kept))
  const notes = backup.notes && {
    ...backup.notes,
    enhanced_content: trimNotes({ raw_content: '', line_times_json: null, ...backup.notes }, kept).enhanced_content,
  }
  const trimmedBackup: RedoBackup = { ...backup, fields, ...(chapters && { chapters }), translations, notes }
  await writeFileBesideTranscript(getStagingPath(clientStagingId, '.undo'), JSON.stringify(trimmedBackup))
}

function trimChaptersRow<Row extends object>(
  row: Row,
  kept: TimeSpan,
  cutMoments: Seconds[],
): Row & { chapters_json: string } {
  const text = isRecord(row) && typeof row.chapters_json === 'string' ? row.chapters_json : null
  return { ...row, chapters_json: JSON.stringify(trimChapters(parseJson(text), kept, cutMoments)) }
}

/** A moment that was cut off moves to the nearer end of the recording, so that no link leads nowhere. */
function trimNotes(notes: NotesTexts, kept: TimeSpan): NotesTexts {
  return moveTimes(notes, (time) => clampTo(kept, time) - kept.start)
}

/** The notes as they were, or, if the person has written since, theirs with the times moved back. */
function untrimNotes(notes: NotesTexts, original: NotesTexts | undefined, kept: TimeSpan): NotesTexts {
  const trimmed = original && trimNotes(original, kept)
  const isUntouched = notes.raw_content === trimmed?.raw_content && notes.enhanced_content === trimmed.enhanced_content
  return original && isUntouched ? original : moveTimes(notes, (time) => time + kept.start)
}

/** Notes refer to moments of the recording: in the times of their lines, and in stamps such as [~12:30]. */
function moveTimes(notes: NotesTexts, move: (time: Seconds) => Seconds): NotesTexts {
  const moveStamps = (text: string) =>
    text.replace(TIMESTAMP, (_, time: string) => momentStamp(toMilliseconds(move(parseTimestamp(time)))))
  const lines = parseNoteLineTimes(notes.line_times_json)
  return {
    raw_content: moveStamps(notes.raw_content),
    enhanced_content: notes.enhanced_content && moveStamps(notes.enhanced_content),
    line_times_json:
      lines.length > 0
        ? serializeNoteLineTimes(lines.map(({ text, t }) => ({ text, t: toMilliseconds(move(t / 1000)) })))
        : notes.line_times_json,
  }
}
