/*
 * Draws a consent form whose agree button stays disabled until the checkbox is ticked. The version
 * passed in picks one of the texts, and the tick is local state, so each mount starts without it.
 * The answer leaves only through the callbacks: nothing is stored or sent here.
 */
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { VOICE_PRIVACY_URL } from '@renderer/lib/voice/requests'
import { VOICE_CONSENT_V3_VERSION } from '@shared/cloud/voices'
import { joinSentences } from '@shared/text/sentences'
import { type LucideIcon, Mic, Trash2, UserRound, UsersRound } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { voiceDesktopWords, voiceWords } from './words'

interface VoiceConsentProps {
  /** Whose words are shown and agreed to. The sample is sent with the same version. */
  consentVersion: string
  /**
   * Gets no arguments: the caller knows the version, having passed it in.
   */
  onAgree(): void
  /**
   * Without it the form has no button for declining.
   */
  onCancel?(): void
}

/**
 * What somebody agrees to before their own voice is kept, whether they read aloud or were heard in a conversation. Its
 * words belong to the consent version: whoever changes them raises the version, here and in the service.
 */
export function VoiceConsent({ consentVersion, onAgree, onCancel }: VoiceConsentProps) {
  const { t } = useT(voiceWords)
  // A second set of words, needed only for the text about a recording that is kept.
  const desktop = useT(voiceDesktopWords)
  // Only an exact `true` from the checkbox sets this. The checkbox also takes the first focus,
  // which the agree button could not do while it is disabled.
  const [isAgreed, setAgreed] = useState(false)
  // Keeps the pairs of title and section, and of label and checkbox, apart when two forms are on
  // one page.
  const id = useId()
  // An exact comparison: any other version, a newer one too, shows `consentWhatBody`. A new
  // version that also keeps the recording has to be added here.
  const isRecordingKept = consentVersion === VOICE_CONSENT_V3_VERSION
  // Built apart from its sentence, so that each translation decides where the link stands:
  // `slot('link')` marks the place and `withNodes` puts this element there.
  const policyLink = (
    <a
      href={VOICE_PRIVACY_URL}
      target="_blank"
      rel="noreferrer"
      className="rounded-mark text-acctx underline underline-offset-3"
    >
      {t('consentPolicyLink')}
    </a>
  )
  return (
    <section aria-labelledby={`${id}-title`} className="flex flex-col gap-4">
      <div>
        <h3 id={`${id}-title`} className="font-strong text-head">
          {t('consentTitleSelf')}
        </h3>
        <p className="text-pretty text-tx2">{t('consentIntroSelf')}</p>
      </div>
      <ul className="flex flex-col gap-3">
        <Point icon={Mic}>{isRecordingKept ? desktop.t('voiceConsentWhatBodyKept') : t('consentWhatBody')}</Point>
        <Point icon={UserRound}>{joinSentences(t('consentUseSelf'), t('consentNeverBody'))}</Point>
        <Point icon={UsersRound}>{t('consentOthersBody')}</Point>
        <Point icon={Trash2}>{joinSentences(t('consentKeepSelf'), t('consentDeleteSelf'))}</Point>
      </ul>
      <p className="text-pretty text-small text-tx2">
        {withNodes(joinSentences(t('consentVoluntarySelf'), t('consentPolicy', { link: slot('link') })), {
          link: policyLink,
        })}
      </p>
      <div className="flex items-start gap-2.5">
        <Checkbox
          id={`${id}-agree`}
          autoFocus
          checked={isAgreed}
          onCheckedChange={(checked) => setAgreed(checked === true)}
          className="mt-0.5"
        />
        <label htmlFor={`${id}-agree`} className="min-w-0 text-pretty">
          {t('consentCheckbox')}
        </label>
      </div>
      <div className="flex flex-wrap gap-2">
        <Button variant="main" disabled={!isAgreed} onClick={onAgree}>
          {t('consentAgree')}
        </Button>
        {onCancel && (
          <Button variant="ghost" onClick={onCancel}>
            {t('consentNotNow')}
          </Button>
        )}
      </div>
    </section>
  )
}

/**
 * `icon` is renamed because JSX takes a lowercase tag for an HTML element.
 */
function Point({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) {
  // The icon keeps its size while `min-w-0` lets the text beside it shrink and wrap.
  return (
    <li className="flex gap-3">
      <Icon className="mt-0.5 shrink-0 text-tx3" />
      <span className="min-w-0 text-pretty">{children}</span>
    </li>
  )
}
