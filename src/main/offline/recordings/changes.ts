import { Emitter, type Unsubscribe } from '@shared/events'
import type { StagingId, UserId } from '@shared/ids'
import type { StagingTranscript } from '@shared/recordings/transcript'

export interface WrittenStagingFile {
  stagingId: StagingId
  /** Null when it holds no transcript. */
  file: StagingTranscript | null
  version: string | null
}

interface StoredTranslation {
  userId: UserId
  /** A staging id, or that of a transcript in the account. */
  recordingId: string
  language: string
}

const events = new Emitter<{
  changed: []
  written: [WrittenStagingFile]
  'cloud-deleted': [userId: UserId, transcriptId: string]
  translated: [StoredTranslation]
}>()

/** Call it after every change of a pending-sync row: the sync indicator and the pages' lists follow it. */
export function emitLocalRecordingsChanged(): void {
  events.emit('changed')
}

export function onLocalRecordingsChanged(listener: () => void): Unsubscribe {
  return events.on('changed', listener)
}

export function emitStagingFileWritten(file: WrittenStagingFile): void {
  events.emit('written', file)
}

export function onStagingFileWritten(listener: (file: WrittenStagingFile) => void): Unsubscribe {
  return events.on('written', listener)
}

/** Call it before the rows of a recording go that was deleted from the cloud: work on it stops, and stores nothing more. */
export function emitCloudRecordingDeleted(userId: UserId, transcriptId: string): void {
  events.emit('cloud-deleted', userId, transcriptId)
}

export function onCloudRecordingDeleted(listener: (userId: UserId, transcriptId: string) => void): Unsubscribe {
  return events.on('cloud-deleted', listener)
}

/** A model on this computer has translated a recording. */
export function emitTranslationStored(translation: StoredTranslation): void {
  events.emit('translated', translation)
}

export function onTranslationStored(listener: (translation: StoredTranslation) => void): Unsubscribe {
  return events.on('translated', listener)
}
