/** Every request of the pages about voices. A change counts only once the reply confirms it. */

import { APIError, fetchWithAuth, readJson, readJsonWithLimit, sendJson } from '@renderer/lib/cloud/client'
import { NotConfirmedError } from '@renderer/lib/cloud/confirmed'
import { voicePath, withQuery } from '@renderer/lib/cloud/path'
import { desktop, launchValues, logFailure } from '@renderer/lib/desktop'
import {
  type OwnVoiceFromRecording,
  type SameVoicePair,
  VOICE_CONSENT_VERSION,
  type VoiceAsk,
  type VoiceAskResult,
  type VoiceDeviceClass,
  type VoiceProfiles,
} from '@shared/cloud/voices'
import { errorMessage } from '@shared/errors'
import { isNonEmptyText, isRecord } from '@shared/json'
import { readVoiceProfiles } from './profiles'

export const VOICE_PRIVACY_URL = `${launchValues.cloud.webUrl}/privacy#voice-recognition`

/** Somebody could not be asked for their voice. */
export class VoiceAskError extends Error {
  override name = 'VoiceAskError'

  constructor(
    message: string,
    readonly code: string,
    /** 0 when no reply came. */
    readonly status: number,
    /** From when the person may be e-mailed again, as an ISO date. */
    readonly retryAfter: string | null,
  ) {
    super(message)
  }
}

/** The user's own voice was not taken from a recording, or not looked for in it. */
export class VoiceOwnSampleError extends Error {
  override name = 'VoiceOwnSampleError'

  constructor(
    message: string,
    readonly code: string | undefined,
  ) {
    super(message)
  }
}

type VoiceEnrollProblem = 'noVoice' | 'tooShort' | 'rateLimited' | 'accessOff' | 'failed'

export async function getVoiceProfiles(): Promise<VoiceProfiles> {
  return readVoiceProfiles(await readOrNothing(voicePath``))
}

interface SampleOptions {
  /** The language that is spoken. */
  locale: string
  consentVersion?: string
  deviceClass?: VoiceDeviceClass
}

/** The service names the fields, and reads them in this order. */
function voiceSampleForm(sample: Blob, options: SampleOptions): FormData {
  const { locale, consentVersion = VOICE_CONSENT_VERSION, deviceClass } = options
  const extension = ['wav', 'mp4', 'ogg'].find((type) => sample.type.includes(type)) ?? 'webm'
  const form = new FormData()
  form.append('audio', sample, `voice-sample.${extension === 'mp4' ? 'm4a' : extension}`)
  form.append('consentVersion', consentVersion)
  form.append('consentAccepted', 'true')
  form.append('locale', locale)
  if (deviceClass) form.append('deviceClass', deviceClass)
  return form
}

/** The main sample of the user's own voice. */
export function enrollSelfVoice(sample: Blob, options: SampleOptions): Promise<{ id: string }> {
  return sendSample(voicePath`/self`, sample, options)
}

export function addSelfVoiceSample(sample: Blob, options: SampleOptions): Promise<{ id: string }> {
  return sendSample(voicePath`/self/samples`, sample, options)
}

async function sendSample(path: string, sample: Blob, options: SampleOptions): Promise<{ id: string }> {
  return requireId(
    await readJson(await fetchWithAuth(path, { method: 'POST', body: voiceSampleForm(sample, options) })),
  )
}

export function voiceEnrollProblem(error: unknown): VoiceEnrollProblem {
  const { status, code } = error instanceof APIError ? error : { status: 0, code: undefined }
  if (status === 400 && code === 'NO_VOICE') return 'noVoice'
  if (status === 400 && code === 'AUDIO_TOO_SHORT') return 'tooShort'
  if (status === 429 && code === 'RATE_LIMITED') return 'rateLimited'
  if (status === 404 && code === 'NOT_FOUND') return 'accessOff'
  return 'failed'
}

export function addOwnVoiceFromRecording(input: OwnVoiceFromRecording): Promise<{ id: string }> {
  return asOwnSample(async () => requireId(await sendJson('POST', voicePath`/self/from-recording`, input)))
}

/** People are looked for by their voices again. The service does it later. */
export function rematchVoices(transcriptId: string): Promise<void> {
  return asOwnSample(async () => {
    const reply = await sendJson<Record<string, unknown>>('POST', voicePath`/rematch`, { transcriptId })
    if (!isNonEmptyText(reply.transcriptId) || reply.queued !== true) {
      throw new NotConfirmedError('voice-profiles: rematch answer without a recording')
    }
  })
}

async function asOwnSample<Result>(send: () => Promise<Result>): Promise<Result> {
  try {
    return await send()
  } catch (error) {
    throw new VoiceOwnSampleError(errorMessage(error), error instanceof APIError ? error.code : undefined)
  }
}

export async function askForVoice({ personKey, newPerson, locale, ...ask }: VoiceAsk): Promise<VoiceAskResult> {
  const body: VoiceAsk = {
    ...ask,
    ...(personKey && { personKey, ...(newPerson && { newPerson }) }),
    ...(locale && { locale }),
  }
  const reply = await sendJson<Partial<VoiceAskResult>>('POST', voicePath`/invites`, body).catch((error: unknown) => {
    throw asAskError(error)
  })
  const { id } = requireId(reply)
  const { url, expiresAt = '', shareText } = reply
  if (!isNonEmptyText(url)) throw new NotConfirmedError('voice-profiles: request without a link')
  return { id, url, expiresAt, emailed: reply.emailed === true, shareText: isNonEmptyText(shareText) ? shareText : url }
}

function asAskError(error: unknown): VoiceAskError {
  const message = errorMessage(error) || 'request failed'
  if (!(error instanceof APIError)) return new VoiceAskError(message, 'UNKNOWN', 0, null)
  const { status, code = status === 429 ? 'DAILY_LIMIT' : 'UNKNOWN', body } = error
  return new VoiceAskError(message, code, status, isNonEmptyText(body?.retryAfter) ? body.retryAfter : null)
}

/** A saved voice, one sample of it, or with `cancelled` an open request. One that is gone already counts as deleted. */
export async function deleteVoiceProfile(id: string, reason?: 'cancelled'): Promise<void> {
  const path = withQuery(voicePath`/${id}`, { reason })
  const reply = await sendJson<{ id?: string }>('DELETE', path).catch((error: unknown) => {
    if (error instanceof APIError && error.status === 404) return { id }
    throw error
  })
  if (reply.id !== id) throw new NotConfirmedError()
}

/** A newly given voice is new no longer. */
export async function markVoiceProfileSeen(id: string): Promise<void> {
  await fetchWithAuth(voicePath`/${id}/seen`, { method: 'POST' })
}

export async function setVoiceSamplePreferred(id: string, preferred: boolean): Promise<void> {
  requireId(await sendJson('POST', voicePath`/${id}/preferred`, { preferred }))
}

/** `consent` is the spoken yes of a voice that was met in person. */
export async function fetchVoiceSampleAudio(id: string, what: 'sample' | 'consent' = 'sample'): Promise<Blob> {
  const path = what === 'sample' ? voicePath`/${id}/sample-audio` : voicePath`/in-person/${id}/consent-clip`
  const sound = await (await fetchWithAuth(path)).blob()
  if (sound.size === 0) throw new NotConfirmedError('voice-profiles: no audio')
  return sound
}

/** People whose voices sound like one. */
export async function getSameVoicePairs(): Promise<SameVoicePair[]> {
  const reply = await readOrNothing(voicePath`/same-voice`)
  const pairs = isRecord(reply) && Array.isArray(reply.pairs) ? (reply.pairs as SameVoicePair[]) : []
  return pairs.filter(({ a, b }) => [a?.key, a?.name, b?.key, b?.name].every(isNonEmptyText) && a.key !== b.key)
}

/** Tells the main process to fetch the user's voiceprints anew. Nobody waits for it. */
export function resyncLocalVoiceprint(): void {
  void desktop.offline.voice.resyncVoiceprints().catch(logFailure('[Voice] voiceprints here not renewed:'))
}

/** Null where the service does not have this. */
async function readOrNothing(path: string): Promise<unknown> {
  return readJsonWithLimit(path).catch((error: unknown) => {
    if (error instanceof APIError && error.status === 404) return null
    throw error
  })
}

function requireId(reply: { id?: unknown }): { id: string } {
  if (!isNonEmptyText(reply.id)) throw new NotConfirmedError('voice-profiles: answer without an id')
  return { id: reply.id }
}
