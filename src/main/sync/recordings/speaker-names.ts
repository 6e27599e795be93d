/** The names given to speakers here, for the recording's copy in the cloud. A name that the copy has is never replaced. */
import { dirname, join } from 'node:path'
import { listLocalAudioPaths, stagingIdFromLocalAudioPath } from '@main/database/local/audio-paths'
import type { Db } from '@main/database/statements'
import { listArrived } from '@main/database/sync/pending-sync'
import { listSystemEventPayloads, recordSystemEvent } from '@main/database/system-events'
import type { LabelledSpeaker, SpeakerRename, SpeakersReply } from '@shared/cloud/speakers'
import type { TranscriptSpeaker } from '@shared/cloud/transcripts'
import type { StagingId, UserId } from '@shared/ids'
import { isNonEmptyText, isRecord } from '@shared/json'
import { isPlaceholderName, speakerNameKey } from '@shared/speakers/labels'
import type { SpeakerNames } from '@shared/speakers/names'

export const SPEAKER_NAMES_PUSHED_EVENT = 'speaker-names-pushed'

/**
 * The plan sorts local names by what the cloud has under the same label. A rename needs the id of
 * the cloud speaker, while a creation needs only label and name.
 */
interface SpeakerNamePlan {
  create: LabelledSpeaker[]
  rename: (LabelledSpeaker & { id: string })[]
  /** The labels whose name in the cloud stays. */
  keptServerName: string[]
}

interface SyncedRecordingFile {
  serverTranscriptId: string
  clientStagingId: StagingId
  stagingJsonPath: string
}

/** One request about the copy, below `/api/v1/protected/transcripts/:id`. */
export type CopyRequest = (method: 'GET' | 'POST' | 'PUT' | 'PATCH', path: string, body?: object) => Promise<unknown>

/**
 * Matches both sides by speakerNameKey rather than by the raw label. It only computes, and
 * pushSpeakerNamesToCloud sends what comes out.
 */
export function planSpeakerNamePush(names: SpeakerNames, cloudSpeakers: TranscriptSpeaker[]): SpeakerNamePlan {
  const byKey = new Map<string, TranscriptSpeaker>()
  for (const speaker of cloudSpeakers) {
    const key = speakerNameKey(speaker.label)
    const known = byKey.get(key)
    // When several cloud speakers share a key, the first with a given name holds its place. Until
    // one turns up, later entries replace earlier ones. Without this, a nameless duplicate could
    // hide a name that must be kept. Empty keys are left out, so they match nothing.
    if (key && (!known || !hasGivenName(known))) byKey.set(key, speaker)
  }
  const plan: SpeakerNamePlan = { create: [], rename: [], keptServerName: [] }
  for (const [label, name] of Object.entries(names)) {
    const speaker = byKey.get(speakerNameKey(label))
    // With no cloud speaker under the key, the name is created. A speaker with displayName null
    // and id "s1" is renamed by that id, and one that already has a given name goes to
    // keptServerName. A speaker with neither name nor id lands in no list.
    if (!speaker) plan.create.push({ label, name })
    else if (hasGivenName(speaker)) plan.keptServerName.push(label)
    else if (speaker.id) plan.rename.push({ id: speaker.id, label, name })
  }
  return plan
}

/** Rejects when a request fails. */
export async function pushSpeakerNamesToCloud(request: CopyRequest, names: SpeakerNames): Promise<void> {
  // With no names there is nothing to compare, so not even the GET is sent.
  if (Object.keys(names).length === 0) return
  const { speakers } = (await request('GET', '/speakers')) as SpeakersReply
  const { create, rename } = planSpeakerNamePush(names, speakers)
  // Creation comes first and is awaited, so if it fails no rename is sent. A repeated call reads
  // the speakers afresh and plans from what the cloud then has.
  if (create.length > 0) await request('POST', '/speakers/ensure', { speakers: create })
  if (rename.length === 0) return
  const renames: SpeakerRename[] = rename.map(({ id, name }) => ({ id, displayName: name }))
  await request('PATCH', '/speakers', { speakers: renames })
}

/** Where the words of a recording lie here that is in the cloud by now. */
export function listSyncedRecordingsWithStaging(db: Db, userId: UserId): SyncedRecordingFile[] {
  // Keyed by the cloud transcript's id, so a recording found by both loops appears once.
  const recordings = new Map<string, SyncedRecordingFile>()
  for (const { server_transcript_id: serverTranscriptId, local_audio_path: path } of listLocalAudioPaths(db, userId)) {
    const clientStagingId = stagingIdFromLocalAudioPath(path)
    if (!clientStagingId) continue
    // Local audio paths carry no transcript path, so it is derived: the JSON lies in the audio's
    // folder and is named after the staging id.
    const stagingJsonPath = join(dirname(path), `${clientStagingId}.json`)
    recordings.set(serverTranscriptId, { serverTranscriptId, clientStagingId, stagingJsonPath })
  }
  // This loop runs second on purpose: a path stored in the row replaces one derived from the
  // audio's location.
  for (const row of listArrived(db, userId)) {
    const { server_transcript_id: serverTranscriptId, client_staging_id: clientStagingId, staging_json_path } = row
    if (!serverTranscriptId || !staging_json_path) continue
    recordings.set(serverTranscriptId, { serverTranscriptId, clientStagingId, stagingJsonPath: staging_json_path })
  }
  return [...recordings.values()]
}

/** The cloud transcripts for which this event says that something of them was pushed. */
export function settledTranscriptIds(db: Db, userId: UserId, eventType: string): Set<string> {
  // A payload of another shape gives false or a value that is no text, and the filter below drops
  // it. The set merges repeated events for one transcript.
  const ids = listSystemEventPayloads(db, userId, eventType).map(
    (payload) => isRecord(payload) && payload.serverTranscriptId,
  )
  return new Set(ids.filter(isNonEmptyText))
}

/**
 * eventType and prefix are split off, so the stored payload holds serverTranscriptId, the field
 * that settledTranscriptIds reads back.
 */
export function markPushed(
  db: Db,
  userId: UserId,
  { eventType, prefix, ...payload }: { eventType: string; prefix: string; serverTranscriptId: string },
): void {
  recordSystemEvent(db, {
    prefix,
    eventType,
    source: 'offline-sync',
    severity: 'info',
    payload,
    userId,
  })
}

/**
 * A blank name, or one that is only a placeholder for its label, does not count as given and may
 * be replaced.
 */
function hasGivenName({ displayName, label }: TranscriptSpeaker): boolean {
  return Boolean(displayName?.trim()) && !isPlaceholderName(displayName ?? '', label)
}
