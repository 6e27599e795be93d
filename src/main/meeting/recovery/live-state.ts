/** The title, the speakers' names and the collections of a live meeting, kept on disk for the recording that is made after a crash. */
import type { LiveStateSaved } from '@bridge/namespaces/meeting'
import { isSafeId } from '@main/files/own-folders'
import { cleanLocalTitle } from '@main/offline/recordings/names'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'
import type { UserId } from '@shared/ids'
import { isRecord, textsOf } from '@shared/json'
import { NO_USER } from '@shared/results'
import { cleanSpeakerName, SPEAKER_NAME_MAX_LENGTH, SPEAKER_NAMES_MAX_ENTRIES } from '@shared/speakers/names'
import { deleteBackupFile, isSessionId, liveStatePathOf, readBackupFile, writeBackupFile } from './files'

const log = createLogger('recover-meeting')

export const INVALID_SESSION_ID = 'Invalid session ID'

/**
 * Written whole on each save and passed through clean both when saving and when reading, so a file
 * with fields of the wrong type still gives a usable state.
 */
interface MeetingLiveState {
  v: 1
  userId: UserId
  /**
   * Absent when the cleaned title comes out as null, which is how a blank title in a patch removes
   * the stored one.
   */
  title?: string
  /** By the speaker's live label. */
  speakerNames: Record<string, string>
  /** The labels whose name the person did not type. */
  autoNamedSpeakerLabels: Record<string, true>
  collectionIds: string[]
  screenSessionId?: string
  updatedAt: number
}

/** Null also for another user's file and for one that cannot be read. */
export function readMeetingLiveState(folder: string, id: string, userId: UserId | null): MeetingLiveState | null {
  // The id becomes part of a file path, so it has to pass the check before the path is built.
  if (!userId || !isSessionId(id)) return null
  try {
    // A missing file is parsed as the text null, fails the record check and gives null without a
    // warning. Broken JSON or a failed read goes to the catch and is logged.
    const stored: unknown = JSON.parse(readBackupFile(liveStatePathOf(folder, id)) ?? 'null')
    return isRecord(stored) && stored.userId === userId ? clean(userId, stored) : null
  } catch (error) {
    log.warn(`the live state of ${id} is unreadable:`, errorMessage(error))
    return null
  }
}

/** What the patch does not carry keeps its stored value. */
export function saveMeetingLiveState(
  folder: string,
  id: unknown,
  userId: UserId | null,
  patch: unknown,
): LiveStateSaved {
  if (!isSessionId(id)) return { saved: false, error: INVALID_SESSION_ID }
  if (!userId) return { saved: false, error: NO_USER.error }
  const changes = isRecord(patch) ? patch : {}
  // Null for another user's file, so the spread below adds nothing and the state starts afresh for
  // this user.
  const stored = readMeetingLiveState(folder, id, userId)
  // An unusable id in the patch, such as '../x', would win the spread and then be dropped by
  // clean. Choosing here keeps the stored id instead.
  const screenSessionId = isSafeId(changes.screenSessionId) ? changes.screenSessionId : stored?.screenSessionId
  // The merge goes one level deep: a patch with speakerNames {} clears all names rather than
  // adding none. The owner is passed apart from the fields, so a userId inside the patch has no
  // effect.
  const state = clean(userId, { ...stored, ...changes, screenSessionId, updatedAt: Date.now() })
  try {
    writeBackupFile(liveStatePathOf(folder, id), JSON.stringify(state))
    return { saved: true }
  } catch (error) {
    log.warn(`the live state of ${id} was not saved:`, errorMessage(error))
    return { saved: false, error: errorMessage(error) }
  }
}

/** Returns whether a file was removed. */
export function discardMeetingLiveState(folder: string, id: string): boolean {
  try {
    // An invalid id ends here with false, before a path is made from it.
    return isSessionId(id) && deleteBackupFile(liveStatePathOf(folder, id))
  } catch (error) {
    log.warn(`the live state of ${id} was not removed:`, errorMessage(error))
    return false
  }
}

function clean(userId: UserId, fields: Record<string, unknown>): MeetingLiveState {
  return {
    v: 1,
    userId,
    title: cleanLocalTitle(fields.title) ?? undefined,
    speakerNames: cleanLabelMap(fields.speakerNames, (name) => cleanSpeakerName(name) || null),
    autoNamedSpeakerLabels: cleanLabelMap<true>(fields.autoNamedSpeakerLabels, (flag) => flag === true || null),
    collectionIds: textsOf(fields.collectionIds),
    screenSessionId: isSafeId(fields.screenSessionId) ? fields.screenSessionId : undefined,
    updatedAt: typeof fields.updatedAt === 'number' ? fields.updatedAt : 0,
  }
}

/**
 * A null from cleanValue drops the entry, so one bad name does not cost the others.
 */
function cleanLabelMap<Value>(map: unknown, cleanValue: (value: unknown) => Value | null): Record<string, Value> {
  const entries = Object.entries(isRecord(map) ? map : {}).flatMap(([label, stored]) => {
    const value = cleanValue(stored)
    return value !== null && label !== '' && label.length <= SPEAKER_NAME_MAX_LENGTH ? [[label, value] as const] : []
  })
  // The limit is applied after the cleaning, so dropped entries take up no places.
  return Object.fromEntries(entries.slice(0, SPEAKER_NAMES_MAX_ENTRIES))
}
