/*
 * Shows what can follow once an in-person voice has been saved: a short chance to undo, an offer
 * to switch on local voice recognition, and a form that emails the person. Undo first removes the
 * saved voice, from this device or from the account, and then the matching person from the running
 * conversation; `onRemoved` comes last. The offer and the email form each keep their own state, so
 * a failure in one does not touch the other or the undo. The email form is left out for a voice
 * that exists on this device alone.
 */
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Input } from '@renderer/components/ui/Input'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getEffectiveUiLanguage, type MessageKey, useT } from '@renderer/lib/i18n'
import { refreshPeopleAndVoices } from '@renderer/lib/people/queries'
import { setLocalVoiceOptIn, useLocalVoiceSettings, useRemoveDeviceOnlyVoice } from '@renderer/lib/voice/queries'
import { localVoiceWords } from '@renderer/lib/voice/words'
import { isEmail } from '@shared/text/email'
import { SECOND } from '@shared/time/durations'
import { type FormEvent, useEffect, useId, useState } from 'react'
import { CardButtons, DoneButton } from './card-parts'
import type { SavedVoice } from './use-met-in-person'
import { conversationWords } from './words'

/**
 * The undo button goes away after ten seconds, unless an undo is still running then.
 */
const UNDO_MS = 10 * SECOND

interface SavedInPersonProps {
  voice: SavedVoice
  /** Their address, if it is known. */
  email: string
  onRemoved(): void
  onAnother(): void
  onClose(): void
}

export function SavedInPerson({ voice, email, onRemoved, onAnother, onClose }: SavedInPersonProps) {
  const { t } = useT(conversationWords)
  const removeHere = useRemoveDeviceOnlyVoice()
  const [canUndo, setCanUndo] = useState(true)
  const [hasUndoFailed, setUndoFailed] = useState(false)
  // The empty dependency list starts the timer once per mount, so later renders do not extend the
  // ten seconds; the cleanup stops it when the card goes away sooner.
  useEffect(() => {
    const timer = setTimeout(() => setCanUndo(false), UNDO_MS)
    return () => clearTimeout(timer)
  }, [])

  // The order matters: if the voice cannot be removed, the action stops with the alert and neither
  // the conversation nor the parent is told. The button may be pressed again while the ten seconds
  // last.
  const [undo, isUndoing] = useBusyAction(async () => {
    setUndoFailed(false)
    const isRemoved = voice.deviceOnly ? await removeHere(voice.id) : await removeFromAccount(voice.id)
    if (!isRemoved) return setUndoFailed(true)
    refreshPeopleAndVoices()
    // By now the saved voice is gone, so a failure here is logged and does not count as a failed
    // undo.
    if (voice.sessionPersonId) {
      const failed = logFailure('[MetInPerson] not removed from this conversation:')
      await desktop.offline.speakers.removePerson(voice.sessionPersonId).catch(failed)
    }
    onRemoved()
  })

  return (
    <>
      {hasUndoFailed && <Alert variant="destructive">{t('metInPersonUndoFailed')}</Alert>}
      <RecognizeHere />
      {!voice.deviceOnly && <WithdrawEmail voice={voice} known={email} />}
      <CardButtons>
        {(canUndo || isUndoing) && (
          <Button size="lg" variant="ghost" loading={isUndoing} onClick={() => void undo()} className="me-auto">
            {t('metInPersonUndo')}
          </Button>
        )}
        <Button size="lg" variant="ghost" onClick={onAnother}>
          {t('metInPersonAnother')}
        </Button>
        <DoneButton onClick={onClose} />
      </CardButtons>
    </>
  )
}

/** Offered to whoever has never chosen. All recordings here are then searched for voices, so nothing else switches it on. */
function RecognizeHere() {
  const { t } = useT(conversationWords)
  const choice = useT(localVoiceWords)
  const settings = useLocalVoiceSettings()
  // Latches the offer. Once the user opts in, `isDue` turns false, and without this state the
  // whole block would vanish instead of showing its confirmation.
  const [isOffered, setOffered] = useState(false)
  const [hasFailed, setFailed] = useState(false)
  // Settings that have not loaded, or a device where the feature is not available, give false, so
  // nothing is offered yet.
  const isDue = settings?.available === true && !settings.optedIn && !settings.chosen
  // Set during render, which React allows for a component's own state; the `!isOffered` check
  // keeps it from looping.
  if (isDue && !isOffered) setOffered(true)
  const [turnOn, isSaving] = useBusyAction(async () => setFailed(!(await setLocalVoiceOptIn(true))))
  if (!isOffered) return null

  // The button that had the focus is gone in this branch, so the paragraph can take focus itself
  // through `tabIndex={-1}`.
  if (settings?.optedIn) {
    return (
      <p ref={takeLostFocus} tabIndex={-1} role="status" className="text-read outline-none">
        {t('metInPersonLooksForVoices')}
      </p>
    )
  }
  return (
    <div className="flex flex-col items-start gap-3">
      <p className="text-read">{t('metInPersonLookForVoices')}</p>
      {hasFailed && <Alert variant="destructive">{choice.t('localVoiceSaveFailed')}</Alert>}
      <Button size="lg" loading={isSaving} onClick={() => void turnOn()} className="text-read">
        {choice.t('localVoiceTitle')}
      </Button>
    </div>
  )
}

/**
 * Anything but an explicit `ok: true` counts as not removed, including a call that brought no
 * reply.
 */
async function removeFromAccount(id: string): Promise<boolean> {
  const reply = await desktop.offline.voice.inPerson.undo(id).catch(logFailure('[MetInPerson] not undone:'))
  return reply?.ok === true
}

type EmailState = 'idle' | 'invalid' | 'sending' | 'sent' | 'do-not-contact' | 'limit' | 'network' | 'failed'

/**
 * `idle` and `sending` have no entry, so the outcome line stays empty and hidden for them.
 */
const EMAIL_KEYS: Partial<Record<EmailState, MessageKey<typeof conversationWords>>> = {
  invalid: 'metInPersonEmailInvalid',
  sent: 'metInPersonEmailSent',
  'do-not-contact': 'metInPersonEmailDoNotContact',
  limit: 'metInPersonEmailLimit',
  network: 'metInPersonEmailNetwork',
  failed: 'metInPersonEmailFailed',
}

/** The saved voice does not depend on it. */
function WithdrawEmail({ voice, known }: { voice: SavedVoice; known: string }) {
  const { t } = useT(conversationWords)
  // `known` is just the starting value; a later change of the prop does not overwrite what the
  // user typed.
  const [email, setEmail] = useState(known)
  const [state, setState] = useState<EmailState>('idle')
  const id = useId()
  const address = email.trim()

  async function sendEmail(event: FormEvent): Promise<void> {
    event.preventDefault()
    if (!address || state === 'sending') return
    if (!isEmail(address) || !/@.+\../.test(address)) return setState('invalid')
    setState('sending')
    const request = { id: voice.id, email: address, language: getEffectiveUiLanguage() }
    const reply = await desktop.offline.voice.inPerson
      .sendWithdrawEmail(request)
      .catch(logFailure('[MetInPerson] email not sent:'))
    // An accepted request need not mean a sent email: `ok` without `sent` is shown as
    // do-not-contact.
    if (reply?.ok) setState(reply.sent ? 'sent' : 'do-not-contact')
    else setState(problemOf(reply?.code))
  }

  const key = EMAIL_KEYS[state]
  return (
    <form noValidate className="flex flex-col gap-2" onSubmit={sendEmail}>
      <label htmlFor={id} className="text-read">
        {t('metInPersonEmailLabel', { name: voice.name })}
      </label>
      <div className="flex gap-2">
        <Input
          id={id}
          type="email"
          dir="ltr"
          placeholder={t('metInPersonEmailPlaceholder')}
          aria-invalid={state === 'invalid'}
          aria-describedby={`${id}-outcome`}
          value={email}
          onChange={(event) => {
            // Editing also clears the last outcome, because its text names the address that is in
            // the field now.
            setEmail(event.target.value)
            setState('idle')
          }}
          className="h-11"
        />
        <Button type="submit" size="lg" disabled={!address} loading={state === 'sending'}>
          {t(state === 'network' ? 'voiceAgain' : 'metInPersonSend')}
        </Button>
      </div>
      <p id={`${id}-outcome`} role="status" className="text-tx2 empty:hidden">
        {key && t(key, { name: voice.name, email: address })}
      </p>
    </form>
  )
}

/**
 * No code at all, as when the call itself failed, is treated like a lost connection, and the
 * submit button then offers another try. A code not listed here becomes `failed`.
 */
function problemOf(code: string | undefined): EmailState {
  if (code === 'RATE_LIMITED') return 'limit'
  if (code === 'EMAIL') return 'invalid'
  return !code || code === 'NETWORK' || code === 'OFFLINE' ? 'network' : 'failed'
}
