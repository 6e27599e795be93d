import type { StagingId } from '@shared/ids'
import { request } from '../../operations'
import { offlineVoiceInPerson } from './voice-in-person'

/** Whether speakers of recordings here are recognised by their voices. */
export interface LocalVoiceSettings {
  optedIn: boolean
  /** The person has answered the question. */
  chosen: boolean
  defaultOnNoticeDue: boolean
  /** The account offers it. */
  available: boolean
  /** The account holds the person's own voice. */
  enrolled: boolean
  thresholds: { high: number; medium: number } | null
}

export interface AutoNamedSpeaker {
  label: string
  name: string
  /** The person's own voice, a name that the live captions showed, or a voice met in person. */
  kind: 'self' | 'live' | 'voice'
}

export type VoiceMatchAnswer =
  | {
      ok: true
      suggestions: { label: string; name: string; confidence: 'high' | 'medium' }[]
      autoNamed?: AutoNamedSpeaker[]
      /** Only when this answer named somebody. */
      speakerNames?: Record<string, string>
    }
  | { ok: false; code: 'NO_USER' | 'NOT_FOUND' | 'OFF' | 'NO_VOICEPRINT' | 'BUSY' | 'FAILED' }

export const offlineVoice = {
  status: request<() => LocalVoiceSettings>('offline:voice:status'),
  defaultOnNoticeShown: request<() => void>('offline:voice:default-on-notice-shown'),
  setOptIn: request<(on: boolean) => LocalVoiceSettings>('offline:voice:set-opt-in'),
  /** Never rejects. */
  resyncVoiceprints: request<() => void>('offline:voice:resync'),
  matchRecording: request<(stagingId: StagingId) => VoiceMatchAnswer>('offline:voice:match-recording'),
  /** The speaker is not this person, who is then no longer suggested for them. */
  refuseMatch: request<(stagingId: StagingId, label: string, name: string) => void>('offline:voice:refuse-match'),
  inPerson: offlineVoiceInPerson,
}
