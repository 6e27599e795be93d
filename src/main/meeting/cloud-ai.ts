/** Checked before any text of a recording goes to cloud AI. In doubt it refuses. */

import type { CloudAiDecision } from '@bridge/namespaces/meeting'
import { getCachedTranscript, namesPrivateRecording } from '@main/database/cache/cached-transcripts'
import {
  findMeetingSession,
  isMeetingOfAnotherUser,
  listMeetingsOfStagingId,
} from '@main/database/meetings/meeting-sessions'
import { findSaveQueueItemByTranscript, getSaveQueueItem } from '@main/database/meetings/save-queue'
import { readSetting } from '@main/database/settings'
import type { Db } from '@main/database/statements'
import { getCurrentUserId } from '@main/session'
import { createLogger } from '@node/log'
import { asUserId, type UserId } from '@shared/ids'
import { isNonEmptyText } from '@shared/json'
import { isLocalOnlyTranscriptId, stagingIdOf } from '@shared/recordings/ids'

const log = createLogger('cloud-ai-gate')

/**
 * Either id may be missing. Both are judged when both are given, and the stricter result counts.
 */
interface RecordingReference {
  meetingSessionId?: string | null
  transcriptId?: string | null
}

type Scope = CloudAiDecision['scope']

/**
 * `keptOnThisComputer` is true although the scope is unknown, as in a computed decision, where
 * everything but `cloud` counts as kept here.
 */
export const CLOUD_AI_REFUSED: CloudAiDecision = {
  allowed: false,
  scope: 'unknown',
  keptOnThisComputer: true,
  settingOn: false,
}

/** Never throws. */
export function cloudAiDecisionForRecording(
  db: Db,
  recording: RecordingReference,
  options: { userId?: UserId | null; settingOn?: boolean; explicitOptIn?: boolean } = {},
): CloudAiDecision {
  try {
    // A null `userId` is the same as none: the user of the session is taken.
    const userId = options.userId ?? getCurrentUserId() ?? asUserId('')
    const scope = scopeOf(db, userId, recording)
    // A `settingOn` of false from the caller stands; the database is read only when the option is
    // missing.
    const settingOn = options.settingOn ?? readSetting(db, 'local_recordings_ai') === 'cloud'
    const keptOnThisComputer = scope !== 'cloud'
    // The meeting's own choice is looked up only where it can matter, so a cloud recording has
    // `optedIn` false unless the caller opted in explicitly.
    const optedIn =
      options.explicitOptIn === true || (keptOnThisComputer && resolveMeetingCloudAiChoice(db, userId, recording))
    return { allowed: !keptOnThisComputer || settingOn || optedIn, scope, keptOnThisComputer, settingOn, optedIn }
  } catch (error) {
    log.warn('the recording could not be looked up; refusing:', error)
    return CLOUD_AI_REFUSED
  }
}

function resolveMeetingCloudAiChoice(
  db: Db,
  userId: UserId,
  { meetingSessionId, transcriptId }: RecordingReference,
): boolean {
  // A failure here costs only the choice. Without this inner catch the caller's catch would refuse
  // even with the setting on.
  try {
    const named =
      meetingSessionId && !isLocalOnlyTranscriptId(meetingSessionId) && findMeetingSession(db, meetingSessionId)
    const stagingIds = [meetingSessionId, transcriptId].flatMap((id) => stagingIdOf(id) ?? [])
    // A meeting found by its own id decides alone. Staging ids are followed only when there is
    // none, and then one of several meetings with the choice is enough.
    const meetings = named ? [named] : stagingIds.flatMap((id) => listMeetingsOfStagingId(db, id))
    return meetings.some(
      ({ id, cloud_ai_for_meeting }) => cloud_ai_for_meeting === 1 && !isMeetingOfAnotherUser(db, userId, id),
    )
  } catch (error) {
    log.warn('meeting choice read failed; treating as no choice:', error)
    return false
  }
}

function scopeOf(db: Db, userId: UserId, { meetingSessionId, transcriptId }: RecordingReference): Scope {
  return strictestOf(scopeOfMeeting(db, userId, meetingSessionId), scopeOfTranscript(db, userId, transcriptId))
}

function scopeOfMeeting(db: Db, userId: UserId, id: unknown): Scope {
  if (!isNonEmptyText(id)) return 'unknown'
  if (isLocalOnlyTranscriptId(id)) return 'kept-on-this-computer'
  const meeting = findMeetingSession(db, id)
  // This comes before the scope is read, so another user's meeting adds neither a local nor a
  // cloud sign.
  if (meeting && isMeetingOfAnotherUser(db, userId, meeting.id)) return 'unknown'
  // The id may have found the meeting by its recording id, so the queue is asked with the
  // meeting's own id. Without a meeting the given id may still name a queue entry.
  const save = getSaveQueueItem(db, userId, meeting?.id ?? id)
  if (meeting?.processing_scope === 'local' || save?.offline_json) return 'kept-on-this-computer'
  // A cloud sign of the meeting is not final: a private or local transcript still turns the result
  // into `kept-on-this-computer`.
  return strictestOf(
    meeting?.processing_scope === 'cloud' || save?.streaming_session_id ? 'cloud' : 'unknown',
    scopeOfTranscript(db, userId, save?.transcript_id ?? meeting?.transcript_id),
  )
}

function scopeOfTranscript(db: Db, userId: UserId, id: unknown): Scope {
  if (!isNonEmptyText(id)) return 'unknown'
  if (isLocalOnlyTranscriptId(id)) return 'kept-on-this-computer'
  // This has to come before the cache lookup, since a private transcript can be cached too and
  // would then pass as `cloud`.
  if (namesPrivateRecording(db, userId, [id])) return 'kept-on-this-computer'
  return getCachedTranscript(db, userId, id) || findSaveQueueItemByTranscript(db, userId, id) ? 'cloud' : 'unknown'
}

/** One sign that a recording is kept here outweighs every sign that it is in the cloud. */
function strictestOf(...scopes: Scope[]): Scope {
  if (scopes.includes('kept-on-this-computer')) return 'kept-on-this-computer'
  // `unknown` is the weakest, so a missing second id does not spoil a `cloud` from the first.
  return scopes.includes('cloud') ? 'cloud' : 'unknown'
}
