/** What the account does with voices met in person. */

import {
  IN_PERSON_OFF,
  type InPersonStatus,
  type InPersonVoice,
  type WithdrawEmailAnswer,
} from '@bridge/namespaces/offline/voice-in-person'
import { CloudError, requestCloud } from '@main/cloud/client'
import { eraseDeletedRows } from '@main/database/erase'
import { deleteVoiceprint } from '@main/database/local/voiceprints'
import type { Db } from '@main/database/statements'
import { isSignedOut } from '@main/session'
import { createLogger } from '@node/log'
import {
  IN_PERSON_CARD_VERSIONS,
  IN_PERSON_CONSENT_VERSION,
  type InPersonProblem,
  VOICE_PROFILES_PATH,
} from '@shared/cloud/voices'
import type { UserId } from '@shared/ids'
import { isNonEmptyText, isRecord } from '@shared/json'
import { lenientArray } from '@shared/schemas'
import { type ForgetRequest, inPersonLanguage } from '@shared/speakers/spoken-consent'
import { SECOND } from '@shared/time/durations'
import * as z from 'zod'
import { isDeviceVoiceId, type SavedVoice } from './device-voices'
import { toWav } from './sound'
import { voiceEvents } from './voiceprint-sync'

const log = createLogger('voice-in-person')

const IN_PERSON_PATH = `${VOICE_PROFILES_PATH}/in-person` as const

const PROBLEMS: readonly string[] = [
  'SPEAKER_MISMATCH',
  'NAME_IN_USE',
  'ALREADY_SAVED',
  'SAME_AS_REQUESTER',
  'IS_YOU',
  'LIMIT_REACHED',
  'AUDIO_TOO_SHORT',
  'NO_VOICE',
  'CONSENT_CLIP_TOO_SHORT',
  'CONSENT_NO_VOICE',
  'NOT_FOUND',
] satisfies InPersonProblem[]

const statusReply = z.object({
  enabled: z.boolean().catch(false),
  people: z.array(z.unknown()).catch([]),
  cardVersion: z.string().nullable().catch(null),
  cardVersions: lenientArray(z.string()).catch([]),
})
const savedReply = z.object({ id: z.string().min(1), name: z.string().min(1) })
const sentReply = z.union([
  z.object({ sent: z.literal(true), id: z.string().min(1) }),
  z.object({ sent: z.literal(false), reason: z.literal('do_not_contact') }),
])
const forgetReply = z.union([
  z.object({ result: z.literal('forgotten'), id: z.string().min(1), name: z.string().catch('') }),
  z.object({ result: z.enum(['not_sure', 'too_short', 'no_voices']) }),
])

export async function inPersonStatus(): Promise<InPersonStatus> {
  try {
    const reply = statusReply.parse(await requestCloud(IN_PERSON_PATH, { timeoutMs: 15 * SECOND }))
    // Whoever keeps a later card keeps those before it.
    const newest = IN_PERSON_CARD_VERSIONS.findLastIndex((card) =>
      [reply.cardVersion, ...reply.cardVersions].includes(card),
    )
    return {
      enabled: reply.enabled,
      count: reply.people.length,
      checked: true,
      cardV2: newest >= 0,
      cardV3: newest >= 1,
      cardV4: newest >= 2,
      cardV5: newest >= 3,
      // It belongs to a second consent text, which a save can't name.
      cardV6: false,
    }
  } catch (error) {
    return { ...IN_PERSON_OFF, checked: error instanceof CloudError && error.status === 404 }
  }
}

export async function saveInPersonVoice(voice: InPersonVoice): Promise<SavedVoice> {
  const form = new FormData()
  form.append('consentClip', wavFile(voice.consentClip, 'consent.wav'))
  form.append('sample', wavFile(voice.sample, 'voice-sample.wav'))
  const fields = {
    name: voice.name,
    language: inPersonLanguage(voice.language),
    cardVersion: voice.cardVersion,
    consentVersion: IN_PERSON_CONSENT_VERSION,
    consentTranscript: voice.consentTranscript,
    personKey: voice.personKey?.trim() ?? '',
    platform: 'desktop',
  }
  for (const [name, value] of Object.entries(fields)) if (value) form.append(name, value)
  try {
    return {
      ok: true,
      ...savedReply.parse(await requestCloud(IN_PERSON_PATH, { method: 'POST', form, timeoutMs: 60 * SECOND })),
    }
  } catch (error) {
    return { ok: false, ...problemOf(error) }
  }
}

function problemOf(error: unknown): { code: InPersonProblem; existingName?: string } {
  if (!(error instanceof CloudError)) return { code: isSignedOut(error) ? 'OFFLINE' : 'SAVE_FAILED' }
  if (error.status === 0) return { code: 'OFFLINE' }
  log.warn('save refused:', error.status, error.code)
  if (!PROBLEMS.includes(error.code)) return { code: 'SAVE_FAILED' }
  const existingName = isRecord(error.body) ? error.body.existingName : undefined
  return { code: error.code as InPersonProblem, ...(isNonEmptyText(existingName) && { existingName }) }
}

export async function undoInPersonVoice(db: Db, userId: UserId, id: string) {
  if (!id || isDeviceVoiceId(id)) return { ok: false, code: 'NOT_FOUND' } as const
  try {
    const path = `${VOICE_PROFILES_PATH}/${encodeURIComponent(id)}` as const
    await requestCloud(path, { method: 'DELETE', timeoutMs: 15 * SECOND, owner: userId })
  } catch (error) {
    if (!(error instanceof CloudError) || error.status === 0) return { ok: false, code: 'OFFLINE' } as const
    log.warn('undo refused:', error.status)
    if (error.status !== 404) return { ok: false, code: 'FAILED' } as const
    forgetHere(db, userId, id)
    return { ok: false, code: 'NOT_FOUND' } as const
  }
  forgetHere(db, userId, id)
  return { ok: true } as const
}

/** The account has forgotten a voice: the copy here goes too, and so does the name in a conversation that is under way. */
export function forgetHere(db: Db, userId: UserId, id: string): void {
  deleteVoiceprint(db, userId, id)
  eraseDeletedRows(db)
  voiceEvents.emit('forgotten', id)
}

export async function sendWithdrawLinkEmail(request: {
  id: string
  email: string
  language: string
}): Promise<WithdrawEmailAnswer> {
  const [id, email] = [request.id.trim(), request.email.trim()]
  if (!id || isDeviceVoiceId(id)) return { ok: false, code: 'NOT_FOUND' }
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return { ok: false, code: 'EMAIL' }
  try {
    const path = `${VOICE_PROFILES_PATH}/${encodeURIComponent(id)}/withdraw-link-email` as const
    const body = { email, language: inPersonLanguage(request.language) }
    const reply = sentReply.safeParse(await requestCloud(path, { method: 'POST', body, timeoutMs: 20 * SECOND }))
    if (!reply.success) {
      log.warn('withdraw email: unexpected answer')
      return { ok: false, code: 'FAILED' }
    }
    return reply.data.sent ? { ok: true, sent: true } : { ok: true, ...reply.data }
  } catch (error) {
    if (!(error instanceof CloudError)) return { ok: false, code: 'OFFLINE' }
    const { status } = error
    log.warn('withdraw email refused:', status)
    const codes = { 0: 'NETWORK', 400: 'EMAIL', 404: 'NOT_FOUND', 429: 'RATE_LIMITED' } as const
    const code =
      status >= 500 ? 'NETWORK' : Object.hasOwn(codes, status) ? codes[status as keyof typeof codes] : 'FAILED'
    return { ok: false, code }
  }
}

type ForgetOutcome = z.infer<typeof forgetReply> | { result: 'skipped'; code: string }

export interface SpokenRequest extends ForgetRequest {
  pcm: Uint8Array
  language: string | null
}

/** Hands the account the sound in which somebody asked to be forgotten, for it to find out who that was. */
export async function sendForget(userId: UserId, request: SpokenRequest): Promise<ForgetOutcome> {
  const form = new FormData()
  form.append('audio', wavFile(request.pcm, 'forget.wav'))
  form.append('phrase', request.phrase)
  if (request.spokenName) form.append('spokenName', request.spokenName)
  form.append('language', inPersonLanguage(request.language))
  form.append('platform', 'desktop')
  try {
    const options = { method: 'POST', form, timeoutMs: 30 * SECOND, owner: userId } as const
    const reply = await requestCloud(`${IN_PERSON_PATH}/forget`, options)
    const outcome = forgetReply.safeParse(reply)
    return outcome.success ? outcome.data : { result: 'skipped', code: 'BAD_ANSWER' }
  } catch (error) {
    if (isSignedOut(error)) return { result: 'skipped', code: 'NO_TOKEN' }
    const status = error instanceof CloudError ? error.status : 0
    return { result: 'skipped', code: status === 0 ? 'NETWORK' : `HTTP_${status}` }
  }
}

/** Tells the account which voices were recognised, so that it keeps them longer. Returns whether it knows. */
export async function sendSeen(seen: string[]): Promise<boolean> {
  const ids = [...new Set(seen)].filter((id) => id !== '' && !isDeviceVoiceId(id)).slice(0, 100)
  if (ids.length === 0) return false
  const request = { method: 'POST', body: { ids }, timeoutMs: 15 * SECOND } as const
  return requestCloud(`${IN_PERSON_PATH}/seen`, request).then(
    () => true,
    () => false,
  )
}

function wavFile(pcm: Uint8Array, name: string): File {
  return new File([Buffer.from(toWav(pcm))], name, { type: 'audio/wav' })
}
