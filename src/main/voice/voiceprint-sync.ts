/** Keeps the copy of the account's voiceprints, so that voices are recognised here without a connection. */
import { CloudError, type CloudRequest, requestCloud } from '@main/cloud/client'
import { CloudPass } from '@main/cloud/cloud-pass'
import { getDatabase } from '@main/database/connection'
import { eraseDeletedRows } from '@main/database/erase'
import {
  deleteVoiceprints,
  readLocalVoiceSettings,
  recordCloudAnswer,
  replaceVoiceprints,
  type Voiceprint,
  type VoiceprintKind,
} from '@main/database/local/voiceprints'
import { type Db, transaction } from '@main/database/statements'
import { listVoicesToDelete } from '@main/database/sync/cloud-sync-queue'
import type { Stop } from '@main/lifecycle'
import { getCurrentUserId, isSignedOut, onUserChanged } from '@main/session'
import { createLogger } from '@node/log'
import { VOICE_PROFILES_PATH } from '@shared/cloud/voices'
import { Emitter } from '@shared/events'
import type { UserId } from '@shared/ids'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { lenientArray } from '@shared/schemas'
import { MINUTE } from '@shared/time/durations'
import * as z from 'zod'

type VoiceprintSyncOutcome =
  | { checked: true; available: boolean; enrolled: boolean; stored: number }
  | { checked: false; reason: 'NO_TOKEN' | 'NETWORK' }
  | { checked: false; reason: 'HTTP'; status: number }

const log = createLogger('Voices')

/** The length of the vectors of `VOICEPRINT_MODEL_ID`. */
const VOICEPRINT_DIMENSIONS = 192

const VOICEPRINT_REFRESH_INTERVAL_MS = 15 * MINUTE

/** `forgotten` names a voice that must name nobody any more, also in a conversation that is under way. */
export const voiceEvents = new Emitter<{
  synced: [userId: UserId, outcome: VoiceprintSyncOutcome]
  forgotten: [voiceId: string]
}>()

const flag = z.boolean().catch(false)
const profile = z.object({
  id: z.string().min(1),
  kind: z.enum(['self', 'named', 'invitee']).default('self'),
  name: z.string().catch(''),
  model: z.literal(VOICEPRINT_MODEL_ID),
  vector: z.array(z.number()).length(VOICEPRINT_DIMENSIONS),
  person: z.string().min(1).nullable().catch(null),
})
const answer = z.object({
  enabled: flag,
  enrolled: flag,
  inPersonVoices: flag,
  thresholds: z.object({ high: z.number(), medium: z.number() }).nullable().catch(null),
  profiles: lenientArray(profile).catch([]),
})

/** A voice that is forgotten while a download runs must not come back with it. */
let changesHere = 0
voiceEvents.on('forgotten', () => changesHere++)

/** Never rejects. Whatever fails, the copy stays, unless the account has no voices any more. */
export async function syncLocalVoiceprints(db: Db, userId: UserId): Promise<VoiceprintSyncOutcome> {
  const outcome = await download(db, userId).catch((error: unknown) => describeFailure(db, userId, error))
  voiceEvents.emit('synced', userId, outcome)
  return outcome
}

async function download(db: Db, userId: UserId): Promise<VoiceprintSyncOutcome> {
  const changesBefore = changesHere
  const { optedIn } = readLocalVoiceSettings(db, userId)
  // Read first: the account may delete one after it has listed it.
  const forgotten = listVoicesToDelete(db, userId)
  const query = optedIn ? 'inPerson=1&ownSamples=1' : 'vectors=0'
  const request: CloudRequest = { owner: userId }
  const reply = answer.parse(await requestCloud(`${VOICE_PROFILES_PATH}/local-voiceprints?${query}`, request))
  if (changesBefore !== changesHere) return download(db, userId)

  const { enabled: available, enrolled, thresholds, inPersonVoices, profiles } = reply
  const allowed: VoiceprintKind[] = ['self', 'named', ...(inPersonVoices ? (['invitee'] as const) : [])]
  const usable = profiles.filter(({ id, kind }) => allowed.includes(kind) && !forgotten.includes(id))
  const stored = transaction(db, () => {
    // The person may have switched it off, or on, meanwhile.
    const isWanted = readLocalVoiceSettings(db, userId).optedIn
    recordCloudAnswer(db, userId, { available, enrolled, thresholds: optedIn ? thresholds : null })
    if (!available || !isWanted) deleteVoiceprints(db, userId)
    else if (optedIn) replaceVoiceprints(db, userId, usable.map(toVoiceprint))
    return available && isWanted && optedIn ? usable.length : 0
  })
  eraseDeletedRows(db)
  // Whoever has just enrolled is recognised from now on, and needs the vectors.
  if (!optedIn && available && readLocalVoiceSettings(db, userId).optedIn) return download(db, userId)
  return { checked: true, available, enrolled, stored }
}

function toVoiceprint({ id, ...voiceprint }: z.infer<typeof profile>): Voiceprint {
  return { profileId: id, ...voiceprint }
}

function describeFailure(db: Db, userId: UserId, error: unknown): VoiceprintSyncOutcome {
  if (error instanceof CloudError) {
    const { status } = error
    if (status === 404) eraseVoiceprints(db, userId)
    return status === 0 ? { checked: false, reason: 'NETWORK' } : { checked: false, reason: 'HTTP', status }
  }
  if (!isSignedOut(error)) log.warn('the voiceprints were not read:', error)
  return { checked: false, reason: 'NO_TOKEN' }
}

function eraseVoiceprints(db: Db, userId: UserId): void {
  deleteVoiceprints(db, userId)
  eraseDeletedRows(db)
}

/** Does nothing while nobody is signed in. */
export async function resyncVoiceprints(): Promise<void> {
  const userId = getCurrentUserId()
  if (userId) await syncLocalVoiceprints(getDatabase(), userId)
}

/** Who has not switched it on is asked about once, after signing in. Signing out deletes the copy. */
export function startVoiceprintRefresher(): Stop {
  let askedFor: UserId | null = null
  const pass = new CloudPass('[Voices] the refresh of the voiceprints', async ({ db, userId }) => {
    if (askedFor === userId && !readLocalVoiceSettings(db, userId).optedIn) return
    const outcome = await syncLocalVoiceprints(db, userId)
    if (outcome.checked) askedFor = userId
  })
  pass.startRounds(VOICEPRINT_REFRESH_INTERVAL_MS)
  const unsubscribe = onUserChanged((userId, previous) => {
    askedFor = null
    if (previous && !userId) eraseVoiceprints(getDatabase(), previous)
  })
  return async () => {
    unsubscribe()
    await pass.stop()
  }
}
