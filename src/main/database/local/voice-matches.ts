/** Whom the speakers of a recording sound like. The answers stay until its speakers or the stored voices change. */
import type { StagingId, UserId } from '@shared/ids'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'
import { insertRow, replacing } from '../rows'
import { type Db, execute, selectValue } from '../statements'

const match = z.object({
  label: z.string(),
  name: z.string(),
  confidence: z.enum(['high', 'medium']),
  profileId: z.string(),
  kind: z.enum(['self', 'named', 'invitee']),
  score: z.number(),
  /** Nobody else comes near. */
  clear: z.boolean().optional(),
})

export type VoiceMatch = z.infer<typeof match>

/** Null when there is no answer yet, or only one for another key. */
export function readVoiceMatches(db: Db, userId: UserId, stagingId: StagingId, key: string): VoiceMatch[] | null {
  const sql =
    'SELECT matches_json FROM local_voice_matches WHERE user_id = ? AND client_staging_id = ? AND match_key = ?'
  return parseJsonAs(z.array(match), selectValue<string>(db, sql, userId, stagingId, key))
}

export function storeVoiceMatches(db: Db, userId: UserId, stagingId: StagingId, key: string, matches: VoiceMatch[]) {
  const answer = { match_key: key, matches_json: JSON.stringify(matches), updated_at: Date.now() }
  const row = { user_id: userId, client_staging_id: stagingId, ...answer }
  insertRow(db, 'local_voice_matches', row, `(user_id, client_staging_id) ${replacing(...Object.keys(answer))}`)
}

/** After a voice was deleted: no answer may still name its owner. */
export function deleteMatchesOfDeletedVoices(db: Db, userId: UserId): void {
  const known = `SELECT profile_id FROM local_voiceprints WHERE user_id = :userId
                 UNION SELECT id FROM local_in_person_voices WHERE user_id = :userId`
  const namesDeleted = `EXISTS (SELECT 1 FROM json_each(matches_json) WHERE value ->> 'profileId' NOT IN (${known}))`
  execute(
    db,
    `DELETE FROM local_voice_matches WHERE user_id = :userId AND (NOT json_valid(matches_json) OR ${namesDeleted})`,
    { userId },
  )
}
