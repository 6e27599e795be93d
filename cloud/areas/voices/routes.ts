/** The voices that a user keeps, and the samples of their own. */
import { type UserEnv, userRouter } from '@cloud/areas/account/user-router'
import { nameOfUser } from '@cloud/areas/account/users'
import type { ObjectStorage } from '@cloud/areas/storage/object-storage'
import { cancelRequest, isOpen, listRequests } from '@cloud/areas/voices/store/requests'
import {
  deleteSample,
  getSample,
  insertSample,
  keptUntil,
  listSamples,
  markSeen,
  setPreferred,
  type VoiceSample,
} from '@cloud/areas/voices/store/samples'
import { readBody, readMultipartForm, readQuery, text } from '@cloud/http/input'
import { notFound, Refusal } from '@cloud/http/refusal'
import { sendFile } from '@cloud/http/send-file'
import type { Store } from '@cloud/store/store'
import { SAME_VOICE } from '@node/speakers/measure-voice'
import {
  type FurtherVoiceSample,
  type KeptVoice,
  type LocalVoiceprints,
  type OwnVoiceSample,
  VOICE_CONSENT_V3_VERSION,
  VOICE_CONSENT_VERSION,
  type VoiceProfilesReply,
} from '@shared/cloud/voices'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { ACCOUNT_VOICE_THRESHOLDS } from '@shared/live-speakers/stored-voices'
import { cosineSimilarity, weightedCentroid } from '@shared/speakers/vectors'
import type { Context } from 'hono'
import * as z from 'zod'
import { listVoices } from './known-voices'
import { requireVoice, soundFile, storeSound, type VoiceMeter } from './sound'

/**
 * Beside the main sample, so there can be 10 in all. Samples taken from recordings count too.
 */
const MOST_FURTHER_SAMPLES = 9

const deviceClass = z.enum(['computer', 'phone'])

/**
 * Form fields arrive as text, so the consent is the word 'true' and not a boolean. Without it the
 * form is refused before any sound is measured.
 */
const sampleForm = {
  audio: soundFile,
  consentVersion: text(100, 1),
  consentAccepted: z.literal('true'),
  locale: text(35).optional(),
  source: z.literal('captions').optional(),
  deviceClass: deviceClass.optional(),
}

interface Needs {
  meter: VoiceMeter
  storage: ObjectStorage
}

export function voiceRoutes({ meter, storage }: Needs) {
  return userRouter()
    .get('/', (c) => c.json<VoiceProfilesReply>(readState(c.var.store, c.var.user.id)))

    .post('/self', async (c) => {
      const sample = await readSample(c)
      return c.json({ id: await keepSample(c, sample, true) })
    })

    .post('/self/samples', async (c) => {
      const sample = await readSample(c)
      // Comes before keepSample, so the sound of a refused sample is not stored.
      refuseFurtherSample(listSamples(c.var.store, c.var.user.id), sample.vector)
      return c.json({ id: await keepSample(c, sample, false) })
    })

    .get('/local-voiceprints', (c) => {
      const samples = listVoices(c.var.store, c.var.user.id)
      const enrolled = samples.some(({ isMain }) => isMain)
      // Only whether the user has a main sample, without sending any voice data.
      if (readQuery(c, 'vectors', z.string().optional()) === '0') {
        return c.json<LocalVoiceprints>({ enabled: true, enrolled })
      }
      const inPersonVoices = c.req.query('inPerson') === '1'
      // The user's main sample is always included. Their further ones need ownSamples=1, and those
      // of other people need inPerson=1.
      const isWanted = ({ personKey, isMain }: VoiceSample) =>
        personKey === null ? isMain || c.req.query('ownSamples') === '1' : inPersonVoices
      return c.json<LocalVoiceprints>({
        enabled: true,
        enrolled,
        thresholds: ACCOUNT_VOICE_THRESHOLDS,
        inPersonVoices,
        profiles: samples.filter(isWanted).map((sample) => ({
          id: sample.id,
          kind: sample.personKey === null ? 'self' : 'invitee',
          name: sample.personKey === null ? nameOfUser(c.var.user) : sample.name,
          model: VOICEPRINT_MODEL_ID,
          vector: sample.vector,
          updatedAt: sample.createdAt,
          person: sample.personKey ?? 'you',
        })),
      })
    })

    .delete('/:id', (c) => {
      // The page lists open requests and kept voices together, so the id can be of either kind. A
      // sample is deleted only if there was no request to cancel, and 404 means that neither was
      // found.
      const id = c.req.param('id')
      const { store, user } = c.var
      if (!cancelRequest(store, user.id, id) && !deleteSample(store, user.id, id)) throw notFound('Voice')
      return c.json({ id })
    })

    .post('/:id/seen', (c) => {
      const { id, personKey } = requireSample(c)
      // Goes by person and not by sample, so one look covers all samples of that person. The
      // user's own samples have nothing to mark.
      if (personKey !== null) markSeen(c.var.store, c.var.user.id, personKey)
      return c.json({ id })
    })

    .post('/:id/preferred', async (c) => {
      const { preferred } = await readBody(c, { preferred: z.boolean() })
      const sample = requireSample(c)
      setPreferred(c.var.store, c.var.user.id, sample, preferred)
      return c.json({ id: sample.id })
    })

    .get('/:id/sample-audio', (c) => {
      const { objectKey, contentType } = requireSample(c)
      return sendSound(c, objectKey, contentType)
    })

    .get('/in-person/:id/consent-clip', (c) => sendSound(c, requireSample(c).consentObjectKey, 'audio/wav'))

  // Measures the sound before anything is kept. requireVoice provides the vector, so a sample
  // can't be saved without one.
  async function readSample(c: Context<UserEnv>) {
    const form = await readMultipartForm(c, sampleForm)
    const measured = await meter.measure(form.audio)
    return { form, seconds: measured.seconds, vector: requireVoice(measured) }
  }

  // Taking the form out leaves `seconds` and `vector` in `sample`, which go into the row as they
  // are.
  async function keepSample(
    c: Context<UserEnv>,
    { form, ...sample }: Awaited<ReturnType<typeof readSample>>,
    isMain: boolean,
  ) {
    const { audio, deviceClass, consentVersion, locale, source } = form
    // Only the later wording of the notice says that the recording is kept.
    const keepsSound = consentVersion === VOICE_CONSENT_V3_VERSION
    // The file is written first, because the row needs its key. Under the earlier wording only the
    // vector and the length are kept, and there is nothing to listen to later.
    const objectKey = keepsSound ? await storeSound(storage, audio) : null
    return insertSample(c.var.store, c.var.user.id, {
      ...sample,
      personKey: null,
      name: '',
      isMain,
      method: 'device',
      device: deviceClass ?? null,
      objectKey,
      contentType: audio.type || null,
      consent: { version: consentVersion, locale, source },
    })
  }

  async function sendSound(c: Context<UserEnv>, key: string | null, type: string | null) {
    // No key means that no sound was kept. That and a file that can't be sent give the same 404.
    const reply = key && (await sendFile(c, storage.pathOf(key), type ?? undefined))
    if (!reply) throw notFound('Recording')
    return reply
  }
}

/** `samples` are all voices that the user keeps. */
export function refuseFurtherSample(samples: VoiceSample[], vector: number[]): void {
  const own = samples.filter(({ personKey }) => personKey === null)
  // Every own sample counts the same, whatever its length, so one long recording doesn't outweigh
  // the others.
  const ownVoice = weightedCentroid(own.map((sample) => ({ v: sample.vector, weight: 1 })))
  // There is no average without samples, which is how a missing own voice shows.
  if (!ownVoice) throw new Refusal(409, 'NO_SELF', 'Record your own voice first.')
  // The main sample is among them: with 1 main and 8 further ones, 9 > 9 is false and one more
  // fits. With 10 it is refused.
  if (own.length > MOST_FURTHER_SAMPLES)
    throw new Refusal(409, 'LIMIT_REACHED', 'There are enough samples of your voice.')
  const likeness = cosineSimilarity(vector, ownVoice)
  const others = samples.filter(({ personKey }) => personKey !== null)
  // Somebody else must be both closer than the user and close enough to be the same voice. If
  // SAME_VOICE were 0.5, a likeness of 0.6 to the user and 0.7 to a friend is refused here, while
  // 0.6 and 0.55 passes. With 0.3 and 0.4 neither is close, and the next check refuses it.
  if (others.some((other) => cosineSimilarity(vector, other.vector) > Math.max(likeness, SAME_VOICE))) {
    throw new Refusal(409, 'SAME_AS_OTHER', 'This is the voice of somebody else whom you have saved.')
  }
  if (likeness < SAME_VOICE) throw new Refusal(409, 'NOT_LIKE_YOU', 'This does not sound like your voice.')
}

/**
 * Looks only among this user's samples, so the id of another user's sample gives 404 like one that
 * doesn't exist.
 */
function requireSample(c: Context<UserEnv>): VoiceSample {
  const sample = getSample(c.var.store, c.var.user.id, c.req.param('id') ?? '')
  if (!sample) throw notFound('Voice')
  return sample
}

function readState(store: Store, userId: string): VoiceProfilesReply {
  const samples = listVoices(store, userId)
  const own = samples.filter(({ personKey }) => personKey === null)
  // Without a main sample `self` is null, and the own samples taken from elsewhere still appear
  // under selfSamples.
  const main = own.find(({ isMain }) => isMain)
  return {
    enabled: true,
    unnamedVoices: true,
    askEnabled: true,
    askEmailEnabled: true,
    inPersonEnabled: true,
    consentVersions: [VOICE_CONSENT_VERSION, VOICE_CONSENT_V3_VERSION],
    consentVersion: VOICE_CONSENT_V3_VERSION,
    self: main ? toOwnSample(main) : null,
    selfSamples: own.filter((sample) => sample !== main).map(toFurtherSample),
    multiDevice: true,
    people: listKeptVoices(store, userId, samples),
    sharedWith: [],
    named: [],
  }
}

function toOwnSample(sample: VoiceSample): OwnVoiceSample {
  const { id, createdAt, lastMatchedAt, matchCount, seconds, objectKey } = sample
  // Everything but 'phone' is shown as a computer, also a sample that names no device.
  const deviceClass = sample.device === 'phone' ? 'phone' : 'computer'
  // The field is left out when no sound was kept, so the page offers playback only where
  // sample-audio has a file.
  return { id, createdAt, lastMatchedAt, deviceClass, matchCount, seconds, ...(objectKey && { hasSampleAudio: true }) }
}

function toFurtherSample(sample: VoiceSample): FurtherVoiceSample {
  // Samples that were recorded directly all read 'device', whichever kind of device it was.
  return { ...toOwnSample(sample), source: sample.method === 'recording' ? 'recording' : 'device' }
}

/** Of several samples of one person, each is listed: each can be deleted. */
function listKeptVoices(store: Store, userId: string, samples: VoiceSample[]): KeptVoice[] {
  // The user's own samples are dropped, as the reply lists them apart.
  const kept = samples.flatMap((sample): KeptVoice[] => {
    if (sample.personKey === null) return []
    const { id, name, email, createdAt, lastMatchedAt, method } = sample
    const facts = { id, name, email, createdAt, lastMatchedAt, metInPerson: method === 'in_person' }
    return [{ ...facts, status: 'enrolled', expiresAt: keptUntil(sample), inviteExpiresAt: null }]
  })
  // People who were asked and may still answer stand in the same list. Their end date is in
  // inviteExpiresAt, while that of a kept voice is in expiresAt, so the two can't be mixed up.
  const invited = listRequests(store, userId)
    .filter((request) => isOpen(store, request))
    .map(({ id, name, email, createdAt, expiresAt }): KeptVoice => {
      const facts = { id, name, email, createdAt, lastMatchedAt: null, metInPerson: false }
      return { ...facts, status: 'invited', expiresAt: null, inviteExpiresAt: expiresAt }
    })
  return [...kept, ...invited]
}
