import { rm } from 'node:fs/promises'
import { clearLocalRowTrashed, getSyncRowByStagingId, setTranslatedTo } from '@main/database/sync/pending-sync'
import { parkRowForRetranscribe } from '@main/database/sync/pending-sync-states'
import { OWNER_ONLY_FILE, writeWholeFile } from '@main/files/whole-file'
import type { EnrichedRecording } from '@main/offline/enrich/recording'
import { changeStagingFile, getStagingPath, readStagingFile } from '@main/offline/recordings/staging-file'
import type { StagingTranscript } from '@shared/recordings/transcript'
import type { WorkerNeeds } from './needs'

/** What was derived from the old lines. The summary stays until a new one replaces it. */
const DERIVED_FIELDS = {
  speakersPending: undefined,
  text: undefined,
  words: undefined,
  originalSegments: undefined,
  originalText: undefined,
  translatedSegments: undefined,
  translatedText: undefined,
} satisfies Partial<StagingTranscript>

/** The same file was transcribed again. Its title and speaker names stay, and it leaves the Trash. */
export async function replaceTranscript(
  { db, recordings }: WorkerNeeds,
  { userId, clientStagingId, stagingJsonPath }: EnrichedRecording,
  transcript: Pick<StagingTranscript, 'segments'>,
): Promise<void> {
  const replaced = { ...DERIVED_FIELDS, ...transcript }
  await writeUndoBackup(await readStagingFile(stagingJsonPath, clientStagingId), Object.keys(replaced))
  await changeStagingFile(stagingJsonPath, clientStagingId, (file) => ({ ...file, ...replaced, trashedAt: undefined }))
  parkRowForRetranscribe(db, userId, clientStagingId)
  setTranslatedTo(db, userId, clientStagingId, null)
  const row = getSyncRowByStagingId(db, userId, clientStagingId)
  if (!row?.trashed_at) return
  clearLocalRowTrashed(db, userId, clientStagingId)
  recordings.events.emit('restored', row)
}

async function writeUndoBackup(file: StagingTranscript, fieldNames: string[]): Promise<void> {
  const { clientStagingId } = file
  const fields = Object.fromEntries(Object.entries(file).filter(([name]) => fieldNames.includes(name)))
  const absent = fieldNames.filter((name) => !(name in file))
  const backup = { v: 1, kind: 'transcript', clientStagingId, savedAt: Date.now(), fields, absent }
  const path = getStagingPath(clientStagingId, '.undo')
  // Named after the recording, so that a draft left by a crash is deleted with it.
  const draft = `${path}.draft`
  await rm(draft, { force: true })
  await writeWholeFile(path, JSON.stringify(backup), { mode: OWNER_ONLY_FILE, draft })
}
