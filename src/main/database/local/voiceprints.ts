/** The account's voiceprints as last downloaded, and whether they name the speakers of recordings here. */

import type { LocalVoiceSettings } from '@bridge/namespaces/offline/voice'
import type { UserId } from '@shared/ids'
import { parseJsonAs } from '@shared/schemas'
import { decodeVector, encodeVector, weightedCentroid } from '@shared/speakers/vectors'
import * as z from 'zod'
import { eraseDeletedRows } from '../erase'
import { insertRow } from '../rows'
import { type Db, execute, selectAll, selectRow, transaction } from '../statements'
import { deleteMatchesOfDeletedVoices } from './voice-matches'

/**
 * The source of the type and also the list that listVoiceprints filters by, so a stored kind that
 * is absent here is not returned.
 */
const KINDS = ['self', 'named', 'invitee'] as const

/** `named` was named by an administrator, `invitee` has agreed: by a link, or when met in person. */
export type VoiceprintKind = (typeof KINDS)[number]

export interface Voiceprint {
  profileId: string
  kind: VoiceprintKind
  name: string
  model: string
  vector: number[]
  /** Several voiceprints of one person share it. */
  person: string | null
}

interface CloudVoiceAnswer {
  available: boolean
  enrolled: boolean
  thresholds: LocalVoiceSettings['thresholds']
}

interface SettingsRow {
  /**
   * Null until the person decides, then 1 for on and 0 for off.
   */
  opt_in_choice: number | null
  /**
   * 1 means that the notice is due, 2 that it was shown or that a choice has settled it.
   */
  default_on_notice: number
  available: number
  enrolled: number
  thresholds_json: string | null
}

const thresholds = z.object({ high: z.number(), medium: z.number() })

/** Whoever keeps their own voice in the account is recognised here too, until they say otherwise. */
export function readLocalVoiceSettings(db: Db, userId: UserId): LocalVoiceSettings {
  const row = selectRow<SettingsRow>(db, 'SELECT * FROM local_voice_settings WHERE user_id = ?', userId)
  // Only 0 and 1 count as a choice; otherwise enrolment decides. Enrolled with no choice gives
  // optedIn true and chosen false, while enrolled with choice 0 gives optedIn false. Without a row
  // everything is off.
  const chosen = row?.opt_in_choice === 0 || row?.opt_in_choice === 1
  const enrolled = row?.enrolled === 1
  const optedIn = chosen ? row.opt_in_choice === 1 : enrolled
  return {
    optedIn,
    chosen,
    defaultOnNoticeDue: !chosen && optedIn && row?.default_on_notice === 1,
    available: row?.available === 1,
    enrolled,
    thresholds: parseJsonAs(thresholds, row?.thresholds_json) ?? null,
  }
}

/** Switching it off also deletes the copy. */
export function setLocalVoiceOptIn(db: Db, userId: UserId, isOn: boolean): void {
  transaction(db, () => {
    // The UPDATE below changes only an existing row, so without this a first choice would be lost.
    ensureSettingsRow(db, userId)
    // A notice that is still due goes from 1 to 2, because the person has now decided. Other
    // values stay.
    execute(
      db,
      `UPDATE local_voice_settings
       SET opted_in = :choice, opt_in_choice = :choice, updated_at = :now,
           default_on_notice = iif(default_on_notice = 1, 2, default_on_notice)
       WHERE user_id = :userId`,
      { userId, choice: Number(isOn), now: Date.now() },
    )
    // Inside the transaction, so that a recorded refusal and the removal of the voiceprints take
    // effect together.
    if (!isOn) deleteVoiceprints(db, userId)
  })
  // Runs after the transaction, when the deletion is complete.
  if (!isOn) eraseDeletedRows(db)
}

/** A notice is due once for somebody who is recognised here without having been asked. */
export function recordCloudAnswer(db: Db, userId: UserId, answer: CloudVoiceAnswer): void {
  transaction(db, () => {
    ensureSettingsRow(db, userId)
    // The notice becomes due only while no choice is stored and the voice is both available and
    // enrolled. max() raises 0 to 1 but leaves 2 alone, so a later download does not bring back a
    // notice that was shown.
    execute(
      db,
      `UPDATE local_voice_settings
       SET available = :available, enrolled = :enrolled, thresholds_json = :thresholds, updated_at = :now,
           default_on_notice = iif(:available AND :enrolled AND opt_in_choice IS NULL, max(default_on_notice, 1), default_on_notice)
       WHERE user_id = :userId`,
      {
        userId,
        available: Number(answer.available),
        enrolled: Number(answer.enrolled),
        thresholds: answer.thresholds && JSON.stringify(answer.thresholds),
        now: Date.now(),
      },
    )
  })
}

/**
 * Moves only from 1 to 2. A row whose notice was not yet due keeps its value and can still become
 * due.
 */
export function markDefaultOnNoticeShown(db: Db, userId: UserId): void {
  execute(
    db,
    'UPDATE local_voice_settings SET default_on_notice = 2 WHERE user_id = ? AND default_on_notice = 1',
    userId,
  )
}

/**
 * Missing names become empty text and empty persons become null. The order by profile_id is fixed
 * because ownVoiceprint takes its details from the first row.
 */
export function listVoiceprints(db: Db, userId: UserId): Voiceprint[] {
  return selectAll<Omit<Voiceprint, 'vector'> & { embedding: Buffer }>(
    db,
    `SELECT profile_id AS profileId, kind, coalesce(name, '') AS name, model, embedding, nullif(person, '') AS person
     FROM local_voiceprints WHERE user_id = ? ORDER BY profile_id`,
    userId,
  )
    .filter(({ kind }) => KINDS.includes(kind))
    .map(({ embedding, ...voiceprint }) => ({ ...voiceprint, vector: decodeVector(embedding) }))
}

/** All of the user's own samples as one voice. */
export function ownVoiceprint(db: Db, userId: UserId): Voiceprint | null {
  const own = listVoiceprints(db, userId).filter(({ kind }) => kind === 'self')
  // Each sample weighs the same. The result carries the id, name and model of the first sample
  // with the averaged vector, or is null when there is no sample or no average.
  const vector = weightedCentroid(own.map((voiceprint) => ({ v: voiceprint.vector, weight: 1 })))
  return own[0] && vector ? { ...own[0], vector } : null
}

export function replaceVoiceprints(db: Db, userId: UserId, voiceprints: Voiceprint[]): void {
  const syncedAt = Date.now()
  transaction(db, () => {
    // Everything goes first, so a voiceprint that is absent from the new list disappears.
    execute(db, 'DELETE FROM local_voiceprints WHERE user_id = ?', userId)
    for (const { profileId, kind, name, model, vector, person } of voiceprints) {
      // An empty person is stored as null, because deleteVoiceprint treats equal persons as one
      // and would otherwise join unrelated voiceprints.
      insertRow(db, 'local_voiceprints', {
        user_id: userId,
        profile_id: profileId,
        kind,
        name,
        model,
        embedding: encodeVector(vector),
        synced_at: syncedAt,
        person: person || null,
      })
    }
    // Has to follow the inserts: it compares the answers with the stored profiles, and with the
    // table still empty it would drop answers that name voices about to return.
    deleteMatchesOfDeletedVoices(db, userId)
  })
}

/**
 * Goes through the replacement with an empty list so that the stored matches are cleaned up as
 * well.
 */
export function deleteVoiceprints(db: Db, userId: UserId): void {
  replaceVoiceprints(db, userId, [])
}

/** For somebody who was forgotten in the account, before the next download says so. Their other voiceprints go too. */
export function deleteVoiceprint(db: Db, userId: UserId, profileId: string): void {
  // Null when the voiceprint has no person. In SQL nothing equals null, so then only the profile
  // itself is deleted.
  const person = 'SELECT person FROM local_voiceprints WHERE user_id = :userId AND profile_id = :profileId'
  const sql = `DELETE FROM local_voiceprints
               WHERE user_id = :userId AND (profile_id = :profileId OR person = (${person}))`
  if (execute(db, sql, { userId, profileId }) > 0) deleteMatchesOfDeletedVoices(db, userId)
}

/**
 * Leaves an existing row untouched, so calling it before each update does not reset a choice or a
 * notice.
 */
function ensureSettingsRow(db: Db, userId: UserId): void {
  insertRow(db, 'local_voice_settings', { user_id: userId, updated_at: Date.now() }, '(user_id) DO NOTHING')
}
