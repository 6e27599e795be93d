/**
 * The way back from the last redo of a recording: what it replaced, in a file beside the transcript. What the cloud
 * replaced has a file of its own, so that neither costs the other.
 */
import { readFile, rm } from 'node:fs/promises'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import type { RedoBackupKind } from '@bridge/namespaces/offline/redo'
import { keepItemChanges, listLocalActionItems } from '@main/database/local/action-items'
import { getLocalChaptersRow, restoreLocalChaptersRow } from '@main/database/local/chapters'
import { getLocalEnrichmentRow, restoreEnrichmentRow } from '@main/database/local/enrichment'
import {
  listLocalTranslationRawRows,
  replaceLocalTranslationRows,
  type TranslationRow,
} from '@main/database/local/translations'
import { changeNotesTexts, getMeetingNotes } from '@main/database/meetings/meeting-notes'
import type { Db } from '@main/database/statements'
import { setTranslatedTo } from '@main/database/sync/pending-sync'
import { joinWords } from '@node/speech/words/word-rules'
import type { StagingId, UserId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { localStagingIdOf } from '@shared/recordings/ids'
import type { StagingTranscript, TranscriptSegment } from '@shared/recordings/transcript'
import { placeWords } from '@shared/recordings/word-places'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { relabelWriting } from './relabel-writing'
import { changeStagingFile, getStagingPath, writeFileBesideTranscript } from './staging-file'

/** What was made from the lines of a transcript, or is only true of them. */
const DERIVED_FIELDS = [
  'text',
  'words',
  'originalSegments',
  'originalText',
  'translatedSegments',
  'translatedText',
  'vocabularyAutoApplied',
  'isUnchecked',
  'trimInAccount',
] as const satisfies (keyof StagingTranscript)[]

type BackupExtension = '.undo' | '.cloud-undo'

const SPEAKER_FIELDS = [
  'segments',
  'speakersPending',
  'speakerNames',
  'voiceAutoNamed',
] as const satisfies (keyof StagingTranscript)[]

/** The fields that a redo may replace. */
const REDO_FIELDS: Record<RedoBackupKind, readonly (keyof StagingTranscript)[]> = {
  speakers: [...SPEAKER_FIELDS, 'vocabularyAutoApplied'],
  transcript: [...SPEAKER_FIELDS, ...DERIVED_FIELDS, 'durationSeconds', 'language', 'sttModelId', 'translatedTo'],
  summary: ['aiSummary'],
}

const row = z.record(z.string(), z.unknown()).nullable()

const redoBackup = z.looseObject({
  v: z.literal(1),
  kind: z.enum(['speakers', 'transcript', 'summary']),
  clientStagingId: z.string(),
  savedAt: z.number(),
  fields: z.record(z.string(), z.unknown()),
  absent: z.array(z.string()),
  /** The AI notes, which a summary that is written from notes replaces too. */
  notes: z
    .object({
      version: z.number(),
      enhanced_content: z.string().nullable(),
      template_id: z.string().nullable(),
      words_cut_at: z.string().nullable().default(null),
    })
    .nullish(),
  /** Rows in the database: with a summary its own and the chapters, with a transcript its translations. */
  enrichment: row.optional(),
  chapters: row.optional(),
  translations: z.array(z.custom<TranslationRow>(isRecord)).optional(),
})

export type RedoBackup = z.infer<typeof redoBackup>

/**
 * Gives a recording the lines that `redo` makes of its file, and writes the way back first. What was made from the old
 * lines goes; the summary stays until a new one replaces it. After a failure all is as it was.
 */
export async function replaceLines(
  db: Db,
  row: Pick<OfflineSyncRow, 'user_id' | 'client_staging_id' | 'staging_json_path'>,
  redo: (file: StagingTranscript) => Pick<StagingTranscript, 'segments'> & Partial<StagingTranscript>,
  extension: BackupExtension = '.undo',
): Promise<void> {
  const { user_id: userId, client_staging_id: id } = row
  let putBack: (() => Promise<void>) | undefined
  let relabel: (() => void) | undefined
  try {
    await changeStagingFile(row.staging_json_path, id, async (file) => {
      const replaced = redo(file)
      relabel = () => relabelWriting(db, id, file.segments, replaced.segments)
      const translations = listLocalTranslationRawRows(db, userId, id)
      const earlierBackup = await readBackupFile(id, extension)
      putBack = async () => {
        replaceLocalTranslationRows(db, userId, id, translations)
        setTranslatedTo(db, userId, id, file.translatedTo ?? null)
        await restoreBackupFile(id, earlierBackup, extension)
      }
      // The cloud too brings back the first text, however often it has listened to the recording.
      const isKept = extension === '.cloud-undo' && earlierBackup !== null
      if (!isKept) await writeRedoBackup(db, userId, file, 'transcript', extension)
      replaceLocalTranslationRows(db, userId, id, [])
      setTranslatedTo(db, userId, id, null)
      const derived = Object.fromEntries(DERIVED_FIELDS.map((name) => [name, undefined]))
      return { ...file, ...derived, translatedTo: null, ...replaced }
    })
  } catch (error) {
    await putBack?.()
    throw error
  }
  relabel?.()
}

/**
 * Call it when a new summary is about to be stored: one that fails must not cost the way back from an earlier redo. A
 * first summary replaces nothing.
 */
export async function keepReplacedSummary(db: Db, userId: UserId, file: StagingTranscript): Promise<void> {
  if (file.aiSummary || getLocalEnrichmentRow(db, file.clientStagingId)) {
    await writeRedoBackup(db, userId, file, 'summary')
  }
}

/** The account has another summary by now, which the way back would replace by the one from before both. */
export async function forgetReplacedSummary(stagingId: StagingId): Promise<void> {
  const backup = await readRedoBackup(stagingId)
  if (backup?.kind === 'summary') await rm(getStagingPath(stagingId, '.undo'), { force: true })
}

/** Call it before anything is replaced. It takes the place of an earlier backup. */
export async function writeRedoBackup(
  db: Db,
  userId: UserId,
  file: StagingTranscript,
  kind: RedoBackupKind,
  extension: BackupExtension = '.undo',
): Promise<void> {
  const { clientStagingId } = file
  const names = REDO_FIELDS[kind]
  const isPresent = (name: keyof StagingTranscript) => file[name] !== undefined
  const backup = {
    v: 1,
    kind,
    clientStagingId,
    savedAt: Date.now(),
    fields: Object.fromEntries(names.filter(isPresent).map((name) => [name, file[name]])),
    absent: names.filter((name) => !isPresent(name)),
    ...(kind === 'summary' && {
      enrichment: getLocalEnrichmentRow(db, clientStagingId),
      chapters: getLocalChaptersRow(db, clientStagingId),
      notes: describeNotes(db, clientStagingId),
    }),
    ...(kind === 'transcript' && {
      translations: listLocalTranslationRawRows(db, userId, clientStagingId),
    }),
  }
  await writeFileBesideTranscript(getStagingPath(clientStagingId, extension), JSON.stringify(backup))
}

export async function readRedoBackup(
  stagingId: StagingId,
  extension: BackupExtension = '.undo',
): Promise<RedoBackup | null> {
  const backup = parseJsonAs(redoBackup, await readBackupFile(stagingId, extension))
  return backup?.clientStagingId === stagingId ? backup : null
}

/** Null when there is none. */
export function readBackupFile(stagingId: StagingId, extension: BackupExtension = '.undo'): Promise<string | null> {
  return readFile(getStagingPath(stagingId, extension), 'utf8').catch(() => null)
}

/** To what `readBackupFile` returned earlier. */
export async function restoreBackupFile(
  stagingId: StagingId,
  content: string | null,
  extension: BackupExtension = '.undo',
): Promise<void> {
  const path = getStagingPath(stagingId, extension)
  if (content === null) await rm(path, { force: true })
  else await writeFileBesideTranscript(path, content)
}

/** Puts back what the redo replaced, and deletes the backup. Everything that has changed besides stays as it is now. */
export async function restoreRedoBackup(
  db: Db,
  row: Pick<OfflineSyncRow, 'user_id' | 'client_staging_id' | 'staging_json_path'>,
  extension: BackupExtension = '.undo',
): Promise<RedoBackupKind | null> {
  const { client_staging_id: id, user_id: userId } = row
  const backup = await readRedoBackup(id, extension)
  if (!backup) return null
  const { kind, fields, absent, enrichment, chapters, translations, notes } = backup
  const known = REDO_FIELDS[kind].filter((name) => name in fields || absent.includes(name))
  if (notes) restoreNotes(db, id, notes)
  let replaced: TranscriptSegment[] = []
  const { segments } = await changeStagingFile(row.staging_json_path, id, (file) => {
    replaced = file.segments
    return {
      ...file,
      ...Object.fromEntries(known.map((name) => [name, fields[name]])),
      // What was said is no part of a redo of the speakers, and the person may have corrected it for months.
      ...(kind === 'speakers' && { segments: withPresentWords(fields.segments as TranscriptSegment[], file.segments) }),
    }
  })
  if (kind !== 'summary') relabelWriting(db, id, replaced, segments)
  if (enrichment !== undefined) {
    const replacedItems = listLocalActionItems(db, id)
    restoreEnrichmentRow(db, id, enrichment)
    keepItemChanges(db, id, replacedItems)
  }
  if (chapters !== undefined) restoreLocalChaptersRow(db, id, chapters)
  if (translations) {
    replaceLocalTranslationRows(db, userId, id, translations)
    setTranslatedTo(db, userId, id, typeof fields.translatedTo === 'string' ? fields.translatedTo : null)
  }
  await rm(getStagingPath(id, extension), { force: true })
  return kind
}

/**
 * The lines from before a redo of the speakers, with their words as they are by now. The redo has only cut lines: the pieces
 * of one follow each other, and end where it ended. A line whose pieces are not found stays as it was.
 */
export function withPresentWords(lines: TranscriptSegment[], present: TranscriptSegment[]): TranscriptSegment[] {
  let next = 0
  return lines.map((line) => {
    while ((present[next]?.start ?? Infinity) < line.start) next++
    const first = next
    if (present[first]?.start !== line.start) return line
    while (present[next]?.end !== line.end && present[next + 1] && present[next]?.end === present[next + 1]?.start)
      next++
    if (present[next]?.end !== line.end) return line
    next++
    const pieces = present.slice(first, next)
    if (placeWords(line.text, pieces)) return line
    const { speaker, originalSpeaker } = line.words?.[0] ?? {}
    const words = pieces.flatMap((piece) => piece.words ?? [])
    const isTimed = pieces.every((piece) => piece.words?.length)
    return {
      ...line,
      text: joinWords(pieces),
      words: isTimed ? words.map((word) => ({ ...word, speaker, originalSpeaker })) : undefined,
    }
  })
}

function describeNotes(db: Db, id: StagingId): RedoBackup['notes'] {
  const notes = getMeetingNotes(db, localStagingIdOf(id))
  if (!notes) return null
  const { version, enhanced_content, template_id, words_cut_at } = notes
  return { version, enhanced_content, template_id, words_cut_at }
}

/** Storing the new summary made one version. Another one is the person's, who has written on since. */
function restoreNotes(db: Db, id: StagingId, { version, ...notes }: NonNullable<RedoBackup['notes']>): void {
  const key = localStagingIdOf(id)
  if ((getMeetingNotes(db, key)?.version ?? 0) <= version + 1) changeNotesTexts(db, key, notes)
}
