import type { PersonRef } from '@shared/cloud/people'
import type { InPersonProblem } from '@shared/cloud/voices'
import { push, request } from '../../operations'

/** Whether the account keeps voices met in person, and which wordings of the card it accepts. */
export interface InPersonStatus {
  enabled: boolean
  count: number
  /** The service has answered. */
  checked: boolean
  cardV2: boolean
  cardV3: boolean
  cardV4: boolean
  cardV5: boolean
  cardV6: boolean
}

/** Until the service has answered, and where it does not keep such voices. */
export const IN_PERSON_OFF: InPersonStatus = {
  enabled: false,
  count: 0,
  checked: false,
  cardV2: false,
  cardV3: false,
  cardV4: false,
  cardV5: false,
  cardV6: false,
}

export interface InPersonVoice {
  name: string
  /** The words in which the yes was heard. */
  consentTranscript: string
  cardVersion: string
  personKey: string | null
  /** The conversation that was listened to. */
  sessionId: string | null
  /** The spoken yes, as 16 kHz mono PCM of 16 bits, like `sample`. */
  consentClip: Uint8Array
  sample: Uint8Array
  language: string
  recognizer: string
  /** When false, the voice never leaves this computer. */
  allDevices: boolean
}

/** A voice that is kept only on this computer. */
export interface DeviceOnlyVoice {
  id: string
  name: string
  personKey: string | null
  /** Those that its owner had before they were merged with somebody. */
  formerKeys?: string[]
  /** ISO dates. */
  metAt: string
  lastSeenAt: string | null
}

export type WithdrawEmailAnswer =
  | { ok: true; sent: true }
  | { ok: true; sent: false; reason: 'do_not_contact' }
  | { ok: false; code: 'NOT_FOUND' | 'EMAIL' | 'OFFLINE' | 'NETWORK' | 'RATE_LIMITED' | 'FAILED' }

/**
 * What came of a spoken "forget my voice". With `failed`, the account could not be asked. With `isWaiting`, it deletes its
 * copy as soon as it can be reached.
 */
export type VoiceNotice = { kind: 'forgotten'; name: string; isWaiting?: boolean } | { kind: 'not-sure' | 'failed' }

export const offlineVoiceInPerson = {
  status: request<() => InPersonStatus>('voice:in-person:status'),
  save: request<
    (
      voice: InPersonVoice,
    ) =>
      | { ok: true; id: string; name: string; deviceOnly?: boolean }
      | { ok: false; code: InPersonProblem; existingName?: string }
  >('voice:in-person:save'),
  undo: request<(id: string) => { ok: true } | { ok: false; code: 'NOT_FOUND' | 'OFFLINE' | 'FAILED' }>(
    'voice:in-person:undo',
  ),
  sendWithdrawEmail: request<(request: { id: string; email: string; language: string }) => WithdrawEmailAnswer>(
    'voice:in-person:send-withdraw-email',
  ),
  deviceOnlyList: request<() => DeviceOnlyVoice[]>('voice:in-person:device-only:list'),
  deviceOnlyRemove: request<(id: string) => { ok: boolean }>('voice:in-person:device-only:remove'),
  /** For voices whose owner has another name on People now. */
  deviceOnlyAssign: request<(ids: string[], person: PersonRef) => { ok: boolean }>(
    'voice:in-person:device-only:assign',
  ),
  onNotice: push.disposer<[notice: VoiceNotice]>('voice:in-person:notice'),
}
