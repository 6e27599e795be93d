import type { VoiceProfiles } from '@shared/cloud/voices'
import { THIS_DEVICE } from './profiles'
import { refreshVoices } from './queries'
import { addSelfVoiceSample, enrollSelfVoice, resyncLocalVoiceprint } from './requests'

/** Keeps a sample that was recorded on this computer: as the main one, or beside it. Rejects with the refusal. */
export async function saveOwnVoice(
  sample: Blob,
  locale: string,
  { self, consentVersion }: Pick<VoiceProfiles, 'self' | 'consentVersion'>,
): Promise<void> {
  const send = self ? addSelfVoiceSample : enrollSelfVoice
  await send(sample, { locale, consentVersion, deviceClass: THIS_DEVICE })
  resyncLocalVoiceprint()
  await refreshVoices()
}
