/*
 * Once the signed-in user's id is known, it asks whether an offer is wanted, claims it, and only
 * then draws a card that goes from offer to consent to recorder. The outer component decides who
 * is offered the card; the inner one holds the step and ends by reporting an outcome and calling
 * back. That callback clears the stored id, which takes the card away.
 */
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { saveOwnVoice } from '@renderer/lib/voice/own-voice'
import {
  claimDeviceSamplePrompt,
  type DevicePromptOutcome,
  reportDeviceSamplePrompt,
  shouldShowDeviceSamplePrompt,
} from '@renderer/lib/voice/own-voice-prompts'
import { useVoiceProfiles } from '@renderer/lib/voice/queries'
import { useEffect, useState } from 'react'
import { VoiceConsent } from '../VoiceConsent'
import { refusedSample, VoiceSampleRecorder } from '../VoiceSampleRecorder'
import { voicePromptWords } from './words'

/** Offers a sample from this computer's microphone, once, when the service has none of this kind. */
export function DeviceVoiceSamplePrompt() {
  const userId = useAuthStore((state) => state.user?.id)
  const [offeredTo, setOfferedTo] = useState<string>()
  useEffect(() => {
    if (!userId) return
    let isGone = false
    void shouldShowDeviceSamplePrompt(userId).then((isWanted) => {
      // The claim comes last, so an answer that arrives after unmount or a change of user does not
      // claim a prompt that nobody would see.
      if (isWanted && !isGone && claimDeviceSamplePrompt(userId)) setOfferedTo(userId)
    })
    return () => {
      isGone = true
    }
  }, [userId])
  // The state holds an id, not a flag, so after a change of user an offer made to the previous one
  // is not drawn for the next.
  return userId && offeredTo === userId ? <DeviceVoiceSampleCard onDone={() => setOfferedTo(undefined)} /> : null
}

function DeviceVoiceSampleCard({ onDone }: { onDone(): void }) {
  const { t } = useT(voicePromptWords)
  const { data: profiles } = useVoiceProfiles()
  const [step, setStep] = useState<'offer' | 'consent' | 'recorder'>('offer')

  function leave(outcome: DevicePromptOutcome): void {
    reportDeviceSamplePrompt(outcome)
    onDone()
  }
  async function submit(sample: Blob, locale: string): Promise<void> {
    if (!profiles) throw new Error()
    // A failed save is turned into the recorder's own kind of error and thrown on, so the success
    // notice and the 'added' report below are skipped and the card stays open.
    await saveOwnVoice(sample, locale, profiles).catch((error: unknown) => {
      throw refusedSample(error)
    })
    notify('success', t('deviceSampleSaved'))
    leave('added')
  }

  // Nothing is drawn while the profiles are still loading or when they are not enabled. The hooks
  // stand above this line because React needs them in the same order on each render.
  if (!profiles?.enabled) return null
  const { consentVersion } = profiles
  const dismiss = () => leave('dismissed')
  return (
    <Card className="flex flex-col gap-3">
      {step === 'offer' && (
        <>
          <div>
            <h3 className="font-strong text-head">{t('deviceSampleTitle')}</h3>
            <p className="text-pretty text-tx2">{t('deviceSampleBody')}</p>
          </div>
          <div className="flex flex-wrap gap-2">
            <Button onClick={() => setStep('consent')}>{t('deviceSampleRecord')}</Button>
            <Button variant="ghost" onClick={dismiss}>
              {t('deviceSampleNotNow')}
            </Button>
          </div>
        </>
      )}
      {step === 'consent' && (
        <VoiceConsent consentVersion={consentVersion} onAgree={() => setStep('recorder')} onCancel={dismiss} />
      )}
      {step === 'recorder' && (
        <VoiceSampleRecorder consentVersion={consentVersion} onSubmit={submit} onCancel={dismiss} />
      )}
    </Card>
  )
}
