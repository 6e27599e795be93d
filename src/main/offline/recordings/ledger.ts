import { randomUUID } from 'node:crypto'
import { getLocalTitle } from '@main/database/local/titles'
import { findMeetingSession } from '@main/database/meetings/meeting-sessions'
import { holdsCachesOfAnotherUser, readPermission } from '@main/database/permissions'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { enqueueSyncRow, getSyncRowByStagingId } from '@main/database/sync/pending-sync'
import { setSyncScope } from '@main/database/sync/pending-sync-levels'
import { createLogger } from '@node/log'
import { Emitter } from '@shared/events'
import type { StagingId, UserId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import {
  chooseNarrowedSyncLevel,
  DEFAULT_SYNC_LEVEL,
  normalizeSyncLevel,
  type SyncLevel,
} from '@shared/recordings/levels'
import { dateOfRecording } from '@shared/recordings/source'
import type { Milliseconds, Seconds } from '@shared/time/durations'
import { emitLocalRecordingsChanged } from './changes'
import { fileByRules } from './file-by-rules'

const log = createLogger('local-recordings')

/** The table accepts no others. */
const SURFACES = ['pick-file', 'social-media', 'cloud-import', 'live-record', 'meeting-live']

export interface FinishedTranscription {
  userId: UserId
  clientStagingId: StagingId
  stagingJsonPath: string
  stagingAudioPath?: string | null
  durationSeconds: Seconds
  /** Since the epoch. The date of the recording, which otherwise is the present time. */
  endedAt?: Milliseconds
  language: string
  sttModelId: string
  /** `enriching` while work on this computer may still rewrite the transcript. */
  initialState?: 'enriching' | 'pending'
  surface?: string | null
  sourceFilename?: string | null
  translatedTo?: string | null
  /** The level that the person chose for this recording, if any. */
  syncLevel?: SyncLevel | null
  /** The person chose that it stays on this computer. */
  cloudSyncOptedOut?: boolean
}

/** Enters finished transcriptions in the lists. `ask-about-keeping-text`: the default, not the person, kept one here. */
export class LocalRecordingLedger extends Emitter<{ 'ask-about-keeping-text': [StagingId] }> {
  constructor(private readonly getDb: () => Db) {
    super()
  }

  /** Returns false when the recording already had a row. Such a row can gain a media path and a lower level, no more. */
  recordLocalTranscription(input: FinishedTranscription): boolean {
    const level = input.cloudSyncOptedOut ? 'local' : (input.syncLevel ?? this.readDefaultSyncLevel(input.userId))
    const isNew = enqueueSyncRow(this.getDb(), {
      id: randomUUID(),
      user_id: input.userId,
      client_staging_id: input.clientStagingId,
      staging_json_path: input.stagingJsonPath,
      staging_audio_path: input.stagingAudioPath ?? null,
      duration_seconds: input.durationSeconds,
      ended_at: input.endedAt && this.#dateOf(input, input.endedAt),
      language: input.language || 'en',
      stt_model_id: input.sttModelId,
      initial_state: input.initialState,
      surface: toSurface(input.surface),
      source_filename: input.sourceFilename ?? null,
      translated_to: input.translatedTo ?? null,
      sync_scope: level,
    })
    if (isNew) this.#fileByRules(input)
    // The default is no wish: the person may have raised the level since.
    if (!isNew) this.#applyNarrowedSyncScope(input, input.cloudSyncOptedOut ? 'local' : input.syncLevel)
    else if (level === 'local' && !input.cloudSyncOptedOut) this.#askOnceAboutKeepingText(input)
    emitLocalRecordingsChanged()
    return isNew
  }

  readDefaultSyncLevel(userId: UserId): SyncLevel {
    try {
      return normalizeSyncLevel(readPermission(this.getDb(), 'offline_default_sync_level', userId))
    } catch {
      return DEFAULT_SYNC_LEVEL
    }
  }

  #dateOf({ clientStagingId, durationSeconds }: FinishedTranscription, endedAt: Milliseconds): Milliseconds {
    const meeting = findMeetingSession(this.getDb(), clientStagingId)
    return meeting ? dateOfRecording(meeting.started_at, endedAt, durationSeconds) : endedAt
  }

  #fileByRules({ userId, clientStagingId, sourceFilename = null }: FinishedTranscription): void {
    const title = getLocalTitle(this.getDb(), clientStagingId) ?? nameFromFile(sourceFilename)
    fileByRules(this.getDb(), userId, clientStagingId, { name: title ?? '' })
  }

  #applyNarrowedSyncScope({ userId, clientStagingId }: FinishedTranscription, requested?: SyncLevel | null): void {
    const row = getSyncRowByStagingId(this.getDb(), userId, clientStagingId)
    const narrowed = row && requested && chooseNarrowedSyncLevel(row.sync_scope, requested)
    if (narrowed) setSyncScope(this.getDb(), userId, clientStagingId, narrowed)
  }

  /** The answer also sets the default, so only the person who is still here is asked. */
  #askOnceAboutKeepingText({ userId, clientStagingId }: FinishedTranscription): void {
    try {
      const db = this.getDb()
      if (readSetting(db, 'local_keep_ask_pending') !== 'true' || holdsCachesOfAnotherUser(db, userId)) return
      this.emit('ask-about-keeping-text', clientStagingId)
    } catch (error) {
      log.warn(`could not ask about keeping the text of ${clientStagingId}:`, error)
    }
  }
}

/** Null for a surface that the table does not know. */
export function toSurface(surface: string | null | undefined): string | null {
  return SURFACES.find((known) => known === surface) ?? null
}
