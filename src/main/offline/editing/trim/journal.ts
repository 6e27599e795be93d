/**
 * How a trim survives a crash, and how it is undone. A trim first writes down all that it will change, in a file that ends
 * in `.trimming`. While that file is there, the recording is on its way to the state that it holds: after a failure and at
 * the next start it is brought there. A finished trim renames the file to `.trim-undo`, and Undo makes a new one of that.
 */
import { existsSync } from 'node:fs'
import { link, readFile, rm } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { getLocalChaptersRow, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { changeAnswer, listAnswersAbout } from '@main/database/local/chats'
import {
  listLocalTranslationRawRows,
  replaceLocalTranslationRows,
  type TranslationRow,
} from '@main/database/local/translations'
import { changeNotesTexts, listNotesOfRecording } from '@main/database/meetings/meeting-notes'
import { type Db, transaction } from '@main/database/statements'
import { setTrimmedDuration } from '@main/database/sync/pending-sync'
import type { OwnPath } from '@main/files/own-folders'
import { readBackupFile, restoreBackupFile } from '@main/offline/recordings/redo-backup'
import {
  changeStagingFile,
  getStagingPath,
  isFileOfRecording,
  writeFileBesideTranscript,
} from '@main/offline/recordings/staging-file'
import { renameWithRetry, replaceFileInUse } from '@node/rename-with-retry'
import type { StagingId } from '@shared/ids'
import { isRecord, parseJson } from '@shared/json'
import { listMoments, replaceMoments } from '@shared/live-ai/cited-moments'
import type { StagingTranscript } from '@shared/recordings/transcript'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { TRIMMED_FIELDS } from './untrim-transcript'

const nullableText = z.string().nullable()

const trimRecord = z.object({
  v: z.literal(1),
  clientStagingId: z.string(),
  /** The whole transcript file. */
  stagingJson: z.string(),
  mediaFile: z.string(),
  backupFile: z.string(),
  savedAt: z.number(),
  durationSeconds: z.number().nullable(),
  /** Empty when it had none. */
  chapters: z.record(z.string(), z.unknown()),
  translations: z.array(z.custom<TranslationRow>(isRecord)),
  notes: z.array(
    z.object({
      meeting_session_id: z.string(),
      raw_content: z.string(),
      enhanced_content: nullableText,
      line_times_json: nullableText,
    }),
  ),
  /** The moments that answers about the recording name. Their text is not kept: a deleted chat must leave nothing. */
  answers: z.array(z.object({ id: z.string(), moments: z.array(z.number()) })).optional(),
  /** The file that leads back from the last redo. */
  redoBackup: nullableText,
})

export type TrimRecord = z.infer<typeof trimRecord>

/** The media before the first trim, which Undo leads to; and before a later one, while that is being made. */
type MediaBackup = '.uncut' | '.before'

export async function writeJournal(stagingId: StagingId, record: TrimRecord): Promise<void> {
  await writeFileBesideTranscript(getStagingPath(stagingId, '.trimming'), JSON.stringify(record))
}

/** The present state. Call it while the transcript is locked: `file` is what it holds. */
export async function describeState(
  db: Db,
  row: OfflineSyncRow,
  file: StagingTranscript,
  media: { path: OwnPath; backup: OwnPath },
): Promise<TrimRecord> {
  const { user_id: userId, client_staging_id: id } = row
  return {
    v: 1,
    clientStagingId: id,
    stagingJson: JSON.stringify(file),
    mediaFile: basename(media.path),
    backupFile: basename(media.backup),
    savedAt: Date.now(),
    durationSeconds: row.duration_seconds,
    chapters: { ...getLocalChaptersRow(db, id) },
    translations: listLocalTranslationRawRows(db, userId, id),
    notes: listNotesOfRecording(db, userId, id),
    answers: listAnswersAbout(db, userId, id).map((answer) => ({
      id: answer.id,
      moments: listMoments(answer.content),
    })),
    redoBackup: await readBackupFile(id),
  }
}

/** Null for a record that is missing, damaged, of another recording or without its uncut media. */
export async function readUndoRecord(stagingId: StagingId): Promise<TrimRecord | null> {
  const record = await readRecord(stagingId, '.trim-undo')
  return record && existsSync(pathOf(stagingId, record.backupFile)) ? record : null
}

export async function writeUndoRecord(stagingId: StagingId, record: TrimRecord): Promise<void> {
  await writeFileBesideTranscript(getStagingPath(stagingId, '.trim-undo'), JSON.stringify(record))
}

export function readJournal(stagingId: StagingId): Promise<TrimRecord | null> {
  return readRecord(stagingId, '.trimming')
}

export function backupPathOf(stagingId: StagingId, media: OwnPath, kind: MediaBackup): OwnPath {
  return getStagingPath(stagingId, kind + extname(media))
}

/** The recording's media is there at every moment, so a player can go on reading it. */
export async function replaceMedia(media: OwnPath, backup: OwnPath, cut: OwnPath): Promise<void> {
  await rm(backup, { force: true })
  // Some drives know no links.
  await link(media, backup).catch(() => renameWithRetry(media, backup))
  await putInPlace(cut, media)
}

/** After a crash in between, the journal leads on, and what was moved away is deleted like any cut that was left. */
function putInPlace(source: OwnPath, media: OwnPath): Promise<void> {
  // A deleted file keeps its name until the player closes it, so each needs a new one.
  return replaceFileInUse(source, media, `${media.slice(0, -extname(media).length)}.cut.${Date.now()}`)
}

/** From now on the state before the trim is only kept for Undo, which always leads to the very first one. */
export async function commit(stagingId: StagingId, { backupFile }: TrimRecord, isFirstTrim: boolean): Promise<void> {
  const journal = getStagingPath(stagingId, '.trimming')
  if (isFirstTrim) return renameWithRetry(journal, getStagingPath(stagingId, '.trim-undo'))
  await rm(journal)
  await rm(pathOf(stagingId, backupFile), { force: true })
}

/** Brings the recording to the journal's state. It can be repeated until it succeeds. */
export async function restore(db: Db, row: OfflineSyncRow, record: TrimRecord): Promise<void> {
  const { client_staging_id: id, user_id: userId } = row
  // The media goes first: on a full disk, that makes the room for the rest.
  await restoreMedia(pathOf(id, record.backupFile), pathOf(id, record.mediaFile))
  await changeStagingFile(row.staging_json_path, id, async (file) => {
    transaction(db, () => {
      if (record.durationSeconds !== null) setTrimmedDuration(db, userId, id, record.durationSeconds)
      restoreLocalChaptersRow(db, id, record.chapters)
      replaceLocalTranslationRows(db, userId, id, record.translations)
      for (const notes of record.notes) changeNotesTexts(db, notes.meeting_session_id, notes)
      for (const answer of listAnswersAbout(db, userId, id)) {
        const moments = record.answers?.find((each) => each.id === answer.id)?.moments
        if (moments) changeAnswer(db, answer.id, replaceMoments(answer.content, moments))
      }
    })
    // A full disk, which may be why the trim failed, must not fail this too: what is there already is not written again.
    if (record.redoBackup !== (await readBackupFile(id))) await restoreBackupFile(id, record.redoBackup)
    const restored = withFieldsOf(parseJson(record.stagingJson) as StagingTranscript, file)
    return JSON.stringify(restored) === JSON.stringify(file) ? null : restored
  })
  const undo = await readRecord(id, '.trim-undo')
  if (undo?.backupFile === record.backupFile) await rm(getStagingPath(id, '.trim-undo'), { force: true })
  await rm(getStagingPath(id, '.trimming'), { force: true })
}

/** The title and whatever else a trim leaves alone may have changed since. */
function withFieldsOf(earlier: StagingTranscript, file: StagingTranscript): StagingTranscript {
  const names = [...TRIMMED_FIELDS, 'speakerNames'] as const
  return { ...file, ...Object.fromEntries(names.map((name) => [name, earlier[name]])) }
}

async function restoreMedia(backup: OwnPath, media: OwnPath): Promise<void> {
  if (!existsSync(backup)) return
  await putInPlace(backup, media)
  // A rename between two names of the same file leaves both.
  await rm(backup, { force: true })
}

async function readRecord(stagingId: StagingId, extension: '.trimming' | '.trim-undo'): Promise<TrimRecord | null> {
  const text = await readFile(getStagingPath(stagingId, extension), 'utf8').catch(() => null)
  const record = parseJsonAs(trimRecord, text)
  const isOfRecording = (name: string) => isFileOfRecording(name, stagingId) && basename(name) === name
  const isWhole = record?.clientStagingId === stagingId && [record.mediaFile, record.backupFile].every(isOfRecording)
  return isWhole ? record : null
}

function pathOf(stagingId: StagingId, fileName: string): OwnPath {
  return getStagingPath(stagingId, fileName.slice(stagingId.length))
}
