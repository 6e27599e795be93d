/** The rows of the list: the cloud's, and in the same shape those of the recordings that are on this computer. */

import type { ArrivedRecording, LocalRecordingRow, StrandedStagingRow } from '@bridge/namespaces/offline/queue'
import { formatDate, parseDate } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import type { TranscriptListItem } from '@shared/cloud/transcripts'
import type { StagingId } from '@shared/ids'
import { nameFromFile } from '@shared/recordings/file-name'
import { localIdOf } from '@shared/recordings/ids'
import { libraryWords } from './words'

export interface Transcript extends TranscriptListItem {
  /** Of a recording that has files on this computer, also when its text is in the account. */
  clientStagingId?: StagingId
  /** Where on this computer it was made, such as `meeting-live`. */
  surface?: string | null
  /** It stays on this computer; a local entry without this is bound for the cloud. */
  isDesktopOnly?: boolean
  syncTransient?: 'syncing' | 'pending' | 'waiting' | 'failed'
  syncedServerTranscriptId?: string | null
  syncedServerMediaId?: string | null
  /** Its sound, which goes to the cloud before its words. */
  sentSoundId?: string | null
}

/** A recording that has synced shows once, as its cloud row. */
export function mergeAndDedup(cloud: Transcript[], local: Transcript[]): Transcript[] {
  if (local.length === 0) return cloud
  const cloudIds = new Set<unknown>(cloud.flatMap(({ id, mediaId }) => [id, mediaId]).filter(Boolean))
  const unsynced = local.filter(
    (entry) => !cloudIds.has(entry.syncedServerTranscriptId) && !cloudIds.has(entry.syncedServerMediaId),
  )
  return unsynced.length === 0 ? cloud : [...unsynced, ...cloud]
}

/** Tells the rows of the account whose files are still on this computer. */
export function withCopiesHere(rows: Transcript[], arrived: readonly ArrivedRecording[]): Transcript[] {
  if (arrived.length === 0) return rows
  const stagingIds = new Map(arrived.map(({ transcriptId, clientStagingId }) => [transcriptId, clientStagingId]))
  return rows.map((row) => (stagingIds.has(row.id) ? { ...row, clientStagingId: stagingIds.get(row.id) } : row))
}

/** A row that is kept here counts as synced once its usage was reported, and is still the only copy. */
export function isListedLocally({ state, cloud_sync_opted_out, server_transcript_id }: LocalRecordingRow): boolean {
  return state !== 'synced' || (cloud_sync_opted_out === 1 && !server_transcript_id)
}

export function localRowToTranscript(row: LocalRecordingRow, isOnline: boolean): Transcript {
  const isDesktopOnly = row.cloud_sync_opted_out === 1
  const hasFailed = row.state === 'failed'
  return {
    ...blankLocalEntry(row.client_staging_id, row.created_at, row.updated_at),
    fileName: row.title || nameFromFile(row.source_filename) || unnamedRecording(row.created_at),
    duration: row.duration_seconds ?? 0,
    status: hasFailed ? 'failed' : 'completed',
    language: row.language,
    translatedTo: row.translated_to,
    oneLinerSummary: row.oneLinerSummary,
    suggestedTranscriptName: row.suggestedName,
    speakerNames: row.speakerNames,
    attendeeNames: row.attendeeNames,
    syncScope: row.sync_scope,
    surface: row.surface,
    isDesktopOnly,
    syncTransient: isDesktopOnly ? undefined : syncTransientOf(row, isOnline),
    syncedServerTranscriptId: row.server_transcript_id,
    syncedServerMediaId: row.server_media_id,
    sentSoundId: row.audio_media_id,
  }
}

function syncTransientOf({ state }: LocalRecordingRow, isOnline: boolean): Transcript['syncTransient'] {
  if (state === 'failed') return 'failed'
  if (!isOnline) return 'waiting'
  return state === 'uploading' ? 'syncing' : 'pending'
}

export function strandedRowToSyntheticTranscript(row: StrandedStagingRow): Transcript {
  return {
    ...blankLocalEntry(row.client_staging_id, row.started_at, row.updated_at),
    fileName: row.title || getT(libraryWords).t('transcriptsHookLocalRecordingRecovering'),
    surface: 'meeting-live',
  }
}

export function unnamedRecording(createdAt: number): string {
  const { t, locale } = getT(libraryWords)
  return t('transcriptsHookLocalRecordingName', { date: formatDate(createdAt, 'full', locale) })
}

export function localSourceTypeForSurface(surface: string | null | undefined): 'meeting' | 'live' | 'upload' {
  if (surface === 'meeting-live') return 'meeting'
  return surface === 'live-record' ? 'live' : 'upload'
}

export function blankLocalEntry(stagingId: StagingId, createdMs: number, updatedMs: number): Transcript {
  const createdAt = parseDate(createdMs)?.toISOString() ?? ''
  return {
    id: localIdOf(stagingId),
    clientStagingId: stagingId,
    mediaId: '',
    sessionId: '',
    fileName: '',
    createdAt,
    fileCreatedAt: createdAt,
    updatedAt: parseDate(updatedMs)?.toISOString() ?? createdAt,
    duration: 0,
    status: 'completed',
    sourceType: 'offline-local',
    processingMode: 'offline',
    isDesktopOnly: true,
    syncScope: 'private',
    language: null,
    translatedTo: null,
    projects: [],
    projectId: null,
    isShared: false,
    isLinkShared: false,
    sharedByName: null,
    recipients: [],
    recipientCount: 0,
    oneLinerSummary: null,
    summaryMarkdown: null,
    suggestedTranscriptName: null,
    speakerNames: [],
    attendeeNames: [],
    speakerCount: 0,
    screenshotCount: 0,
    hasActiveChat: false,
    hasNotes: false,
    hasScreenshots: false,
    topicLabels: [],
    tags: [],
    sentiment: null,
    originalUrl: null,
    originalFileType: null,
  }
}
