/*
 * Draws the card on which somebody is asked whether their voice may be saved, and takes them from
 * the question to the result. `useMetInPerson` keeps the current step; `headingOf` turns it into
 * words and `Controls` into buttons, so a new step has to be added to both. The buttons call back
 * into `card`, for example to listen, pause or save again, and the step that follows redraws the
 * card. What the caller leaves out, such as `onJustForToday` or `callActions`, takes its buttons
 * away.
 */
import type { InPersonStatus } from '@bridge/namespaces/offline/voice-in-person'
import { OfflineSetupModal } from '@renderer/components/local-mode/OfflineSetupModal'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { Spinner } from '@renderer/components/ui/Spinner'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { type MessageKey, slot, useT, withNodes } from '@renderer/lib/i18n'
import { useDesktopSetting } from '@renderer/lib/settings'
import type { VoiceClip } from '@renderer/lib/voice/sample'
import type { VoicePurpose } from '@shared/cloud/account'
import { VOICEPRINT_MODEL_ID } from '@shared/live-speakers/params'
import { inPersonProblemKey } from '@shared/speakers/spoken-consent'
import { SECOND } from '@shared/time/durations'
import { Check, Copy, Link2, ShieldCheck } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import type { ListenRefusal } from './card-ear'
import { CardButtons, DoneButton, Heading, NameForm } from './card-parts'
import { ListeningRing } from './ListeningRing'
import { SavedInPerson } from './SavedInPerson'
import { type CardStep, type KnownPerson, useMetInPerson } from './use-met-in-person'
import { conversationWords } from './words'

/** People read the panel aloud, also its "Forget my voice". */
const PROTECT_QUIET_MS = SECOND

export interface AskInPersonProps {
  requesterName: string
  person?: KnownPerson
  status: InPersonStatus
  purpose: VoicePurpose
  /** Names the speaker for this conversation only. */
  onJustForToday?(): void
  /** For somebody on a call, who does not see the card. */
  callActions?: { onSendLink?(name: string): void }
  onSaved?(): void
  /** The voice turned out to be the user's own. */
  onOwnVoice(sample: VoiceClip): void
  onClose(): void
}

type CardProps = AskInPersonProps & { card: ReturnType<typeof useMetInPerson> }
/**
 * Picks the steps that a component draws, so that it can read their own fields, such as `why` of
 * `deaf`. A step type that carries several names fits only if `Name` covers them all.
 */
type StepNamed<Name extends CardStep['name']> = Extract<CardStep, { name: Name }>

/** The card from the question to the saved voice. It listens as soon as it is shown. */
export function AskInPerson(props: AskInPersonProps) {
  const { t } = useT(conversationWords)
  // Called once and handed down, so that heading and buttons go by the same step.
  const card = useMetInPerson(props)
  const model = useDesktopSetting('live_speaker_model')
  // The last argument is true only if a model is set and it is another one than
  // VOICEPRINT_MODEL_ID. No setting counts as no conflict.
  const [title, body] = headingOf(card.step, props, Boolean(model && model !== VOICEPRINT_MODEL_ID))
  // The order matters: the user's name is the default, and a step about the other person replaces
  // it. `namesIn` returns `{}` for the other steps, since a `name` that is present but undefined
  // would wipe out the default.
  const values = { name: props.requesterName, ...namesIn(card.step) }
  return (
    <>
      <Heading title={t(title, values)} body={body && t(body, values)} />
      <Controls {...props} card={card} />
    </>
  )
}

type WordKey = MessageKey<typeof conversationWords>

/**
 * Returns message keys; the caller fills in the names. There is no default case, so with strict
 * checks the declared return type makes the compiler report a step without a heading.
 */
function headingOf(
  step: CardStep,
  { purpose }: AskInPersonProps,
  hasModelWithoutMemory: boolean,
): [title: WordKey, body?: WordKey] {
  switch (step.name) {
    // These four share a heading, so it stays put while the microphone opens, listens or pauses.
    // Only the reason given changes with the purpose.
    case 'opening':
    case 'listening':
    case 'understanding':
    case 'paused':
      return ['metInPersonTitle', purpose === 'captions' ? 'metInPersonWhyCaptions' : 'metInPersonWhyNotes']
    case 'sample':
      return ['metInPersonThanks', 'metInPersonTalkOn']
    case 'saving':
      return ['metInPersonSaving']
    case 'saved':
      return ['metInPersonSaved', step.voice.deviceOnly ? 'metInPersonSavedHere' : 'metInPersonSavedEverywhere']
    case 'removed':
      return ['metInPersonRemoved']
    case 'said-no':
      return ['metInPersonNothingSaved', 'metInPersonNothingSavedBody']
    case 'no-yes':
      return ['metInPersonNoYes', 'metInPersonOrNo']
    case 'type-name':
      return ['metInPersonTypeName', 'metInPersonTypeNameBody']
    case 'what-name':
      return ['metInPersonWhatName']
    case 'send-link':
      return ['metInPersonLinkQuestion']
    case 'failed':
      return ['metInPersonMicFailed']
    case 'deaf':
      return [DEAF_KEYS[step.why.reason]]
    case 'refused':
      // A failed save is put down to the chosen model only if that model differs and the voice was
      // not meant for all devices. Otherwise SAVE_FAILED gets its ordinary text below.
      if (step.code === 'SAVE_FAILED' && hasModelWithoutMemory && !step.voice.allDevices)
        return ['metInPersonNothingSaved', 'metInPersonProblemModel']
      // Here the problem itself is the title, because the body has to ask for another name, which
      // `Refused` then takes in its form.
      return step.code === 'NAME_IN_USE'
        ? [inPersonProblemKey(step.code), 'metInPersonAnotherName']
        : ['metInPersonNothingSaved', inPersonProblemKey(step.code)]
  }
}

/**
 * `no-engine` and `no-model` share a text, as `CannotListen` offers the same setup for both.
 */
const DEAF_KEYS: Record<ListenRefusal['reason'], WordKey> = {
  busy: 'metInPersonBusy',
  'no-engine': 'metInPersonNoEngine',
  'no-model': 'metInPersonNoEngine',
  redownload: 'metInPersonRedownload',
  downloading: 'metInPersonDownloading',
}

/**
 * In a refusal the name of the entry that exists already goes before the one just given: with
 * `existingName` "Kim" and the voice name "Kimberly", the heading speaks of Kim. Without an
 * existing name it is Kimberly.
 */
function namesIn(step: CardStep): { name?: string } {
  if (step.name === 'sample' || step.name === 'removed') return { name: step.personName }
  if (step.name === 'saved') return { name: step.voice.name }
  return step.name === 'refused' ? { name: step.existingName ?? step.voice.name } : {}
}

/**
 * Draws what belongs under the heading of the same step. A step without a case here would leave
 * the card with no controls at all.
 */
function Controls(props: CardProps) {
  const { t } = useT(conversationWords)
  const { card, callActions, onClose } = props
  const { step } = card
  switch (step.name) {
    case 'opening':
    case 'listening':
    case 'understanding':
    case 'paused':
      // One component for four steps, so React keeps it mounted when the step changes among them.
      // `Protection` depends on that: opening it pauses the card, and if the change to `paused`
      // mounted it anew, it would be closed again at once.
      return <Question {...props} step={step} />
    case 'sample':
      return (
        <>
          <ListeningRing progress={card.progress} label={t('voiceListening')} className="mx-auto size-32" />
          <AllDevices {...props} />
          <CardButtons>
            <NotNow onClick={onClose} />
          </CardButtons>
        </>
      )
    case 'saving':
      return <Spinner className="size-6" />
    case 'saved':
      return (
        <SavedInPerson
          voice={step.voice}
          email={card.person?.email ?? ''}
          onRemoved={() => card.showRemoved(step.voice.name)}
          onAnother={card.askAnother}
          onClose={onClose}
        />
      )
    case 'removed':
      return (
        <CardButtons>
          <Button size="lg" variant="ghost" onClick={card.askAnother}>
            {t('metInPersonAnother')}
          </Button>
          <DoneButton onClick={onClose} />
        </CardButtons>
      )
    case 'said-no':
      return (
        <CardButtons>
          <JustForToday {...props} />
          <DoneButton onClick={onClose} />
        </CardButtons>
      )
    // Here the name comes first and listening starts with it. In `what-name` a yes has been heard
    // already, and `step.yes` goes back together with the name, so that nobody has to repeat it.
    case 'type-name':
      return <NameForm onName={(name) => void card.listen(name)} />
    case 'what-name':
      return <NameForm onName={(name) => void card.giveName(step.yes, name)} />
    case 'send-link':
      return (
        <NameForm
          onName={(name) => {
            // The name is handed over before the card closes. The button that leads here is shown
            // only if there is an `onSendLink`.
            callActions?.onSendLink?.(name)
            onClose()
          }}
        />
      )
    // The name can be typed only after an answer without a clear yes, and only if `card.person` is
    // not set, since a known person has a name already. Trying again listens without a typed name.
    case 'no-yes':
    case 'failed':
      return (
        <CardButtons>
          <JustForToday {...props} />
          {step.name === 'no-yes' && !card.person && (
            <Button size="lg" onClick={card.askName}>
              {t('metInPersonTypeName')}
            </Button>
          )}
          <TryAgain onClick={() => void card.listen()} />
        </CardButtons>
      )
    case 'deaf':
      return <CannotListen {...props} step={step} />
    case 'refused':
      return <Refused {...props} step={step} />
  }
}

const STATUS_KEYS = {
  opening: 'voiceOpening',
  listening: 'metInPersonOrNo',
  understanding: 'whosHereMeasuring',
  paused: 'metInPersonPaused',
} as const

/**
 * The card while an answer is awaited. `cardV3` adds the protection list, `callActions` the line
 * to copy, and `onSendLink` within it the link. The typed name is part of the step, so the words
 * to say and the protection list both get it from there.
 */
function Question(props: CardProps & { step: StepNamed<'opening' | 'listening' | 'understanding' | 'paused'> }) {
  const { t } = useT(conversationWords)
  const { card, step, status, callActions, onClose } = props
  return (
    <>
      <div className="flex items-center gap-6 rounded-card bg-muted p-5 max-sm:flex-col max-sm:text-center">
        <ListeningRing progress={card.progress} label={t('voiceListening')} isPaused={step.name === 'paused'} />
        <div className="min-w-0">
          <WhatToSay typedName={step.typedName} isFromPeople={card.person !== undefined} />
          <p role="status" className="mt-1.5 text-read text-tx2">
            {t(STATUS_KEYS[step.name])}
          </p>
        </div>
      </div>
      <AllDevices {...props} />
      {status.cardV3 && <Protection {...props} typedName={step.typedName} />}
      {callActions && (
        <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
          <CopyLine />
          {callActions.onSendLink && (
            <Button variant="link" className="text-read" onClick={card.askWhoGetsLink}>
              <Link2 />
              {t('metInPersonSendLink')}
            </Button>
          )}
        </div>
      )}
      <CardButtons>
        <JustForToday {...props} />
        <NotNow onClick={onClose} />
      </CardButtons>
    </>
  )
}

/**
 * The order decides: a name typed before wins, then somebody known, who need not say their name,
 * and last a stranger, who says it together with the yes.
 */
function WhatToSay({ typedName, isFromPeople }: { typedName?: string; isFromPeople: boolean }) {
  const { t } = useT(conversationWords)
  if (typedName) return <p className="text-title">{t('metInPersonNameTyped', { name: typedName })}</p>
  if (isFromPeople) return <p className="text-title">{t('metInPersonSayFromPeople')}</p>
  // The translated sentence has a slot for the name, and `withNodes` puts this coloured piece
  // there. Each language can so place the name where its grammar wants it.
  const yourName = <span className="text-acctx">{t('metInPersonSayYourName')}</span>
  return (
    <>
      <p className="text-read text-tx2">{t('metInPersonSay')}</p>
      <p className="text-balance font-strong text-title">
        {withNodes(t('metInPersonSayYes', { name: slot('name') }), { name: yourName })}
      </p>
    </>
  )
}

/** Theirs to decide, until the voice is saved. */
function AllDevices({ card, status, requesterName }: CardProps) {
  // The tick is kept in `card` and not here, because this box is drawn in the question and again
  // in the `sample` step, in different places of the tree. State of its own would be lost in
  // between. A value other than `true` from the checkbox counts as not ticked.
  const { t } = useT(conversationWords)
  const id = useId()
  // Has to come after the hooks, which must run in the same order on each render whatever the
  // status says.
  if (!status.cardV5) return null
  return (
    <div className="flex items-start gap-3">
      <Checkbox
        id={id}
        aria-describedby={`${id}-hint`}
        checked={card.allDevices}
        onCheckedChange={(checked) => card.setAllDevices(checked === true)}
        className="mt-0.75"
      />
      <div className="min-w-0">
        <label htmlFor={id} className="text-read">
          {t('metInPersonAllDevices', { name: requesterName })}
        </label>
        <p id={`${id}-hint`} className="text-read text-tx2">
          {t('metInPersonAllDevicesHint')}
        </p>
      </div>
    </div>
  )
}

const PROTECTION_KEYS: WordKey[] = [
  'metInPersonProtectPrint',
  'metInPersonProtectPlay',
  'metInPersonProtectUse',
  'metInPersonProtectWithdraw',
]

/** Nothing listens while it is open. */
function Protection({ card, typedName, requesterName }: CardProps & { typedName?: string }) {
  // Opening the list pauses the card, closing it resumes listening after PROTECT_QUIET_MS, so that
  // the last words read aloud are not taken for an answer. `typedName` goes along both ways, or
  // the card would have forgotten the name after the pause.
  const { t } = useT(conversationWords)
  const [isOpen, setOpen] = useState(false)
  // The restart that is still to come. Nothing on screen depends on it, so a ref will do.
  const listening = useRef<ReturnType<typeof setTimeout>>(undefined)
  // If the card goes away during the quiet time, the microphone must not open for it afterwards.
  useEffect(() => () => clearTimeout(listening.current), [])

  function toggleProtect(): void {
    // On a quick second click a restart may still be waiting. Left alone, it would start to listen
    // while the list is open.
    clearTimeout(listening.current)
    setOpen(!isOpen)
    // `isOpen` still has the value from before the click, so true means that the list is just
    // closing.
    if (isOpen) listening.current = setTimeout(() => void card.listen(typedName), PROTECT_QUIET_MS)
    else card.pause(typedName)
  }

  return (
    <div>
      <Button variant="link" aria-expanded={isOpen} className="text-read" onClick={toggleProtect}>
        <ShieldCheck />
        {t('metInPersonProtect')}
      </Button>
      {isOpen && (
        <ul className="mt-3 flex flex-col gap-2.5 text-read">
          {PROTECTION_KEYS.map((key) => (
            <li key={key} className="flex gap-3">
              <Check className="mt-1 size-4 shrink-0 text-tx3" />
              <span className="min-w-0 text-pretty">{t(key, { name: requesterName })}</span>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

function CopyLine() {
  const { t } = useT(conversationWords)
  const [outcome, setOutcome] = useState<WordKey | null>(null)
  // Both handlers are given to one `then`, so a refused clipboard ends in a message and not in an
  // unhandled rejection. The message stays until the next copy replaces it.
  const copy = () =>
    navigator.clipboard.writeText(t('metInPersonLine')).then(
      () => setOutcome('metInPersonCopied'),
      () => setOutcome('metInPersonCopyFailed'),
    )
  return (
    <>
      <Button variant="link" className="text-read" onClick={() => void copy()}>
        <Copy />
        {t('metInPersonCopyLine')}
      </Button>
      <span role="status" className="order-last basis-full text-tx2 empty:hidden">
        {outcome && t(outcome)}
      </span>
    </>
  )
}

/**
 * The way out depends on the reason. A missing engine or model opens the setup, and listening
 * starts when that is complete; `redownload` fetches the model named in `why`; `busy` and
 * `downloading` leave nothing to do but try again.
 */
function CannotListen(props: CardProps & { step: StepNamed<'deaf'> }) {
  const { t } = useT(conversationWords)
  const [isSettingUp, setSettingUp] = useState(false)
  const { card, step } = props
  const { why } = step
  // Takes no arguments on purpose: `card.listen` accepts a typed name, and a click event passed
  // straight on would end up in its place.
  const listen = () => void card.listen()
  return (
    <CardButtons>
      <JustForToday {...props} />
      {why.reason === 'no-engine' || why.reason === 'no-model' ? (
        <Button size="lg" variant="main" onClick={() => setSettingUp(true)}>
          {t('metInPersonGetLocalMode')}
        </Button>
      ) : why.reason === 'redownload' ? (
        <Button size="lg" variant="main" onClick={() => card.downloadModel(why.modelId)}>
          {t('metInPersonDownload')}
        </Button>
      ) : (
        <TryAgain onClick={listen} />
      )}
      <OfflineSetupModal open={isSettingUp} onOpenChange={setSettingUp} onComplete={listen} />
    </CardButtons>
  )
}

/**
 * Hearing the person again would not change these answers, so `Refused` offers to finish and not
 * to repeat.
 */
const FINAL_REFUSALS = ['IS_YOU', 'SAME_AS_REQUESTER', 'ALREADY_SAVED', 'LIMIT_REACHED', 'NOT_FOUND']
/** The same words can be saved after all, so that nobody has to say them again. */
const UNSENT = ['OFFLINE', 'SAVE_FAILED']

/**
 * Sorts the codes into ways on. NAME_IN_USE asks for another name, a final refusal can only be
 * closed, and the rest can be tried again. OFFLINE, for example, is in UNSENT, so `saveAgain`
 * sends the same voice; a code in neither list goes to `listen` and the person speaks again. For
 * the user's own voice there is also the way to keep the sample as theirs.
 */
function Refused({ card, step: { voice, code }, onOwnVoice, onClose }: CardProps & { step: StepNamed<'refused'> }) {
  const { t } = useT(conversationWords)
  // Only the name is replaced; the rest of the voice, with its sample, is sent as it was.
  if (code === 'NAME_IN_USE') return <NameForm onName={(name) => void card.saveAgain({ ...voice, name })} />
  return (
    <CardButtons>
      {(code === 'IS_YOU' || code === 'SAME_AS_REQUESTER') && (
        <Button size="lg" onClick={() => onOwnVoice(new Uint8Array(voice.sample))}>
          {t('saveAsMineTitle')}
        </Button>
      )}
      {FINAL_REFUSALS.includes(code) ? (
        <DoneButton onClick={onClose} />
      ) : (
        <TryAgain onClick={() => void (UNSENT.includes(code) ? card.saveAgain(voice) : card.listen())} />
      )}
    </CardButtons>
  )
}

/**
 * `takeLostFocus` is the ref itself, so it runs when the button appears, often in place of one
 * that had the focus.
 */
function TryAgain({ onClick }: { onClick(): void }) {
  const { t } = useT(conversationWords)
  return (
    <Button size="lg" variant="main" ref={takeLostFocus} onClick={onClick}>
      {t('voiceAgain')}
    </Button>
  )
}

function NotNow({ onClick }: { onClick(): void }) {
  const { t } = useT(conversationWords)
  return (
    <Button size="lg" onClick={onClick}>
      {t('metInPersonNotNow')}
    </Button>
  )
}

/**
 * Checks for the callback itself, so that the steps can place it without asking whether the caller
 * offers this way out.
 */
function JustForToday({ onJustForToday }: Pick<AskInPersonProps, 'onJustForToday'>) {
  const { t } = useT(conversationWords)
  if (!onJustForToday) return null
  return (
    <Button size="lg" variant="ghost" onClick={onJustForToday}>
      {t('metInPersonJustToday')}
    </Button>
  )
}
