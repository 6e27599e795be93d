import type { MessageKey } from '@renderer/lib/i18n'
import type { VoiceProfiles } from '@shared/cloud/voices'
import { VOICE_DEVICE_CLASS } from './profiles'
import { refreshVoices } from './queries'
import { addSelfVoiceSample, enrollSelfVoice, resyncLocalVoiceprint } from './requests'
import type { ownSampleWords } from './words'

/** Keeps a sample that was recorded on this computer: as the main one, or beside it. Rejects with the refusal. */
export async function saveOwnVoice(
  sample: Blob,
  locale: string,
  { self, consentVersion }: Pick<VoiceProfiles, 'self' | 'consentVersion'>,
): Promise<void> {
  const send = self ? addSelfVoiceSample : enrollSelfVoice
  await send(sample, { locale, consentVersion, deviceClass: VOICE_DEVICE_CLASS })
  resyncLocalVoiceprint()
  await refreshVoices()
}

type ErrorKeys = Record<string, MessageKey<typeof ownSampleWords>>

const RECORDING_KEYS: ErrorKeys = {
  PRIVATE: 'fromRecErrPrivate',
  NO_AUDIO: 'fromRecErrNoAudio',
  TOO_LONG: 'fromRecErrTooLong',
}

const OWN_SAMPLE_KEYS: ErrorKeys = {
  ...RECORDING_KEYS,
  NOT_NAMED: 'ownErrNotNamed',
  NO_SELF: 'ownErrNoSelf',
  NOT_LIKE_YOU: 'ownErrNotLike',
  LIMIT_REACHED: 'ownErrLimit',
  NOT_ENOUGH_SPEECH: 'fromRecErrShort',
  SAME_AS_OTHER: 'fromRecErrOther',
}

/** For the code of a `VoiceOwnSampleError`, or of a refused sample. */
export function ownSampleErrorKey(code: string | undefined): MessageKey<typeof ownSampleWords> {
  return OWN_SAMPLE_KEYS[code ?? ''] ?? 'errGeneric'
}

/** For the code of a recording in which nobody can be looked for. */
export function rematchErrorKey(code: string | undefined): MessageKey<typeof ownSampleWords> {
  return RECORDING_KEYS[code ?? ''] ?? 'errGeneric'
}
