/*
 * Saves speech that has been recorded already as the user's own voice. The sound is either handed
 * in as `given` or cut out of the running conversation by `label`. SaveOwnVoice moves through the
 * members of `Step`: it looks for a clip that is long enough, waits for consent, saves, and ends
 * in a result that can sometimes be tried again. Saving starts from the consent step, or from a
 * retry after a save that was agreed to.
 */
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogContent, DialogFooter, DialogTitle } from '@renderer/components/ui/Dialog'
import { Spinner } from '@renderer/components/ui/Spinner'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { desktop } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage, useT } from '@renderer/lib/i18n'
import { saveOwnVoice } from '@renderer/lib/voice/own-voice'
import { useVoiceProfiles } from '@renderer/lib/voice/queries'
import { pcm16WavBlob, type VoiceClip, voiceSecondsNeeded } from '@renderer/lib/voice/sample'
import type { VoiceProfiles } from '@shared/cloud/voices'
import type { Seconds } from '@shared/time/durations'
import { useEffect, useEffectEvent, useState } from 'react'
import { VoiceConsent } from '../VoiceConsent'
import { refusedSample, VoiceSampleRejected } from '../VoiceSampleRecorder'
import { conversationWords } from './words'

/**
 * Two bytes for a 16-bit sample, 16,000 samples a second. A `given` clip of 160,000 bytes thus
 * counts as 5 seconds.
 */
const BYTES_PER_SECOND = 2 * 16_000

interface OwnVoiceSource {
  /** What the card for somebody met in person has recorded … */
  given?: VoiceClip
  /** … or the letter under which the user speaks in the running conversation. */
  label?: string
}

interface SaveAsMyVoiceDialogProps extends OwnVoiceSource {
  open: boolean
  onOpenChange(open: boolean): void
  onSaved?(): void
}

/**
 * Each step carries what its view needs. The consent step holds the clip together with the
 * profiles, so that what is saved goes with the version that was agreed to.
 */
type Step =
  | { name: 'checking' | 'saving' | 'saved' }
  | { name: 'needMore'; seconds: Seconds }
  | { name: 'consent'; clip: VoiceClip; seconds: Seconds; profiles: VoiceProfiles }
  /** `again` is left out where it would fail in the same way. */
  | { name: 'failed'; text: string; again?(): void }

/** Makes a sample of the user's own voice from what was heard already. */
export function SaveAsMyVoiceDialog({ open, onOpenChange, ...source }: SaveAsMyVoiceDialogProps) {
  const { t } = useT(conversationWords)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>{t('saveAsMineTitle')}</DialogTitle>
        <SaveOwnVoice {...source} onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

function SaveOwnVoice({ given, label, onSaved, onDone }: OwnVoiceSource & { onSaved?(): void; onDone(): void }) {
  const { t } = useT(conversationWords)
  const { data, refetch } = useVoiceProfiles()
  const [step, setStep] = useState<Step>({ name: 'checking' })

  // Runs at the start and again as the retry of most failures. `findClip` and `clipOrMore` only
  // work out the next step; it is set here.
  async function check(): Promise<void> {
    setStep({ name: 'checking' })
    setStep(await findClip())
  }

  async function findClip(): Promise<Step> {
    // A handed-in clip goes before a label. It comes without a length, so that is worked out from
    // its bytes.
    if (given) return clipOrMore(given, given.byteLength / BYTES_PER_SECOND)
    // Without a label there is nothing to cut, now or later, so no `again`.
    if (!label) return { name: 'failed', text: t('saveAsMineFailed') }
    try {
      const cut = await desktop.offline.speakers.voiceClip(label)
      // The `await` is needed: without it a rejection in `clipOrMore` would get past this `catch`
      // and leave the dialog at `checking`.
      if (cut.ok) return await clipOrMore(new Uint8Array(cut.pcm), cut.seconds)
      if (cut.code === 'MIXED') return { name: 'failed', text: t('saveAsMineMixed'), again: check }
      // Any other refusal is shown as too little speech. An unknown length counts as 0 seconds. If
      // the length would do by this count and nothing is missing, it still asks for 1 second,
      // since "0 more" would make no sense.
      return { name: 'needMore', seconds: Math.max(1, voiceSecondsNeeded(cut.seconds ?? 0)) }
    } catch (error) {
      console.warn('[SaveAsMyVoice] cut failed:', error)
      return { name: 'failed', text: t('saveAsMineFailed'), again: check }
    }
  }

  async function clipOrMore(clip: VoiceClip, seconds: Seconds): Promise<Step> {
    // The length is checked first, so a clip that is too short is reported without waiting for the
    // profiles.
    const missing = voiceSecondsNeeded(seconds)
    if (missing > 0) return { name: 'needMore', seconds: missing }
    // They say which words to agree to, and whether there is a main sample, which this one must not replace.
    const profiles = data ?? (await refetch()).data
    if (!profiles) return { name: 'failed', text: t('saveAsMineUnreachable'), again: check }
    return { name: 'consent', clip, seconds, profiles }
  }

  // Clip and profiles are arguments because a retry needs them after `step` has moved on to
  // `saving` and `failed`, which do not hold them.
  async function save(clip: VoiceClip, profiles: VoiceProfiles): Promise<void> {
    setStep({ name: 'saving' })
    try {
      await saveOwnVoice(pcm16WavBlob(clip), getEffectiveUiLanguage(), profiles)
      onSaved?.()
      setStep({ name: 'saved' })
    } catch (error) {
      console.warn('[SaveAsMyVoice] not saved:', error)
      const refusal = refusedSample(error)
      // A rejected sample would be refused again, so there is no retry. After other errors the
      // same clip goes out with the same profiles, and the user does not have to agree a second
      // time.
      const again = refusal instanceof VoiceSampleRejected ? undefined : () => void save(clip, profiles)
      setStep({ name: 'failed', text: refusal.message, again })
    }
  }

  // `check` is a new function on each render. As an effect event it stays out of the dependencies,
  // so the search starts on mount and not after each change of step.
  const begin = useEffectEvent(() => void check())
  useEffect(() => begin(), [])

  if (step.name === 'consent') {
    const { clip, seconds, profiles } = step
    return (
      <>
        <p className="text-pretty">{t('saveAsMineRecording', { seconds: Math.round(seconds) })}</p>
        <VoiceConsent
          consentVersion={profiles.consentVersion}
          onAgree={() => void save(clip, profiles)}
          onCancel={onDone}
        />
      </>
    )
  }
  // Nothing to press while the work is running; the next step replaces this line.
  if (step.name === 'checking' || step.name === 'saving') {
    return (
      <p role="status" className="flex items-center gap-2.5 text-tx2">
        <Spinner className="size-4" />
        {t(step.name === 'checking' ? 'saveAsMineChecking' : 'saveAsMineSaving')}
      </p>
    )
  }
  // What was recorded for a card does not grow.
  const again = step.name === 'failed' ? step.again : step.name === 'needMore' && !given ? check : undefined
  // The common end of `saved`, `needMore` and `failed`: one message, a retry where `again` is set,
  // and a button to finish. Too little speech from the conversation can be tried again, as more
  // may have been said by then.
  return (
    <>
      {step.name === 'saved' && <p role="status">{t('saveAsMineSaved')}</p>}
      {step.name === 'needMore' && <Alert>{t('saveAsMineNeedMore', { seconds: step.seconds })}</Alert>}
      {step.name === 'failed' && <Alert>{step.text}</Alert>}
      <DialogFooter>
        {again && (
          <Button variant="ghost" onClick={() => void again()}>
            {t('voiceAgain')}
          </Button>
        )}
        <Button ref={takeLostFocus} variant="main" onClick={onDone}>
          {t('voiceDone')}
        </Button>
      </DialogFooter>
    </>
  )
}
