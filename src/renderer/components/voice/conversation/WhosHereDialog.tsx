/*
 * Lets the user name the voices in a running conversation, one sample at a time. After the speaker
 * models are ready, `TakeSample` records some speech, has it measured, and either asks for a name
 * or explains the problem; both the result and the problem can lead back to a new recording. One
 * `Step` value decides which part is shown, while the list of people stays visible below it. Each
 * recording runs under its own abort signal, so that a run which has been given up does not change
 * what a newer one shows.
 */
import { Alert } from '@renderer/components/ui/Alert'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { Label } from '@renderer/components/ui/Label'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { formatModelSize } from '@renderer/lib/progress/sizes'
import { useLiveSpeakerStatus, useWhosHerePeople } from '@renderer/lib/voice/live-speakers'
import { recordVoiceSample } from '@renderer/lib/voice/sample'
import { LIVE_SPEAKER_DEFAULTS } from '@shared/live-speakers/params'
import type { LiveSpeakerPersonView, VoiceSampleCheck } from '@shared/live-speakers/types'
import { foldWords } from '@shared/text/fold'
import { SECOND } from '@shared/time/durations'
import { X } from 'lucide-react'
import { type FormEvent, type ReactNode, useEffect, useEffectEvent, useId, useState } from 'react'
import { ListeningRing } from './ListeningRing'
import { useLatestRun } from './use-latest-run'
import { conversationWords } from './words'

/** Two stretches of speech, which are compared: a second voice in the sample would be recognised as well. */
const TARGET_MS = 7 * SECOND

/**
 * Covers exactly the three waiting steps, so the compiler lets a step's name be looked up here
 * only after the others have been ruled out.
 */
const STATUS_KEYS = { opening: 'voiceOpening', listening: 'whosHereBody', measuring: 'whosHereMeasuring' } as const

/**
 * The refusals that the sample check can give, plus two that arise here: a call or recording that
 * failed, and a conversation that takes no more people.
 */
type Problem = Exclude<VoiceSampleCheck, { ok: true }> | { reason: 'failed' | 'full' }

/**
 * Data lives on the step that needs it: a `sampleId` exists only while a name is being asked for,
 * so an old sample cannot be added by a later step.
 */
type Step =
  | { name: 'opening' | 'listening' | 'measuring' }
  | { name: 'problem'; problem: Problem }
  | { name: 'confirm'; sampleId: string }
  | { name: 'added'; person: string }

interface WhosHereProps {
  /** Whether to ask if the voice is the user's own. */
  askOwner: boolean
  /** The user's first name. */
  ownerName: string | null
}

interface WhosHereDialogProps extends WhosHereProps {
  open: boolean
  onOpenChange(open: boolean): void
}

/** Names a voice for as long as this conversation lasts. */
export function WhosHereDialog({ open, onOpenChange, ...props }: WhosHereDialogProps) {
  const { t } = useT(conversationWords)
  // Escape, the close button and Done all end here, so the main process hears that naming is over
  // before the parent closes the dialog. A failure to tell it does not keep the dialog open.
  function change(isOpen: boolean): void {
    if (!isOpen) desktop.offline.speakers.everybodyAdded().catch(logFailure('[WhosHere] end not told:'))
    onOpenChange(isOpen)
  }
  return (
    <Dialog open={open} onOpenChange={change}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t('whosHereTitle')}</DialogTitle>
          <DialogDescription>{t('whosHereForgotten')}</DialogDescription>
        </DialogHeader>
        <OnceReady>
          <TakeSample {...props} onDone={() => change(false)} />
        </OnceReady>
      </DialogContent>
    </Dialog>
  )
}

/** Offers the models first where they are missing. */
function OnceReady({ children }: { children: ReactNode }) {
  const { t } = useT(conversationWords)
  const { status, download, downloading, hasFailed } = useLiveSpeakerStatus()
  // Nothing is shown until the status is known, which avoids a flash of the download offer.
  if (!status) return null
  if (!status.enabled) return <p>{t('whosHereOff')}</p>
  // `TakeSample` mounts only at this point, and mounting is what starts the recording, so the
  // microphone stays untouched while models are missing or the feature is off.
  if (status.ready) return children
  return (
    <>
      <p>{t('whosHereModels', { size: formatModelSize(status.downloadBytes) })}</p>
      {hasFailed && <Alert variant="destructive">{t('whosHereDownloadFailed')}</Alert>}
      <DialogFooter>
        <Button variant="main" loading={downloading} onClick={() => void download()}>
          {t('whosHereDownload')}
        </Button>
      </DialogFooter>
    </>
  )
}

function TakeSample({ askOwner, ownerName, onDone }: WhosHereProps & { onDone(): void }) {
  const { t } = useT(conversationWords)
  const [step, setStep] = useState<Step>({ name: 'opening' })
  // Drives the ring as a share of `TARGET_MS`: 3500 of 7000 ms fills half of it.
  const [voicedMs, setVoicedMs] = useState(0)
  const { people, setPeople } = useWhosHerePeople()
  const startRun = useLatestRun()

  // One complete attempt, from opening the microphone to the next step. It is used for the first
  // sample, for another try and for another person, so it resets the ring and the step itself.
  async function listen(): Promise<void> {
    const signal = startRun()
    setVoicedMs(0)
    setStep({ name: 'opening' })
    const onProgress = (heardMs: number) => {
      // Late progress of an abandoned run would otherwise pull a newer one back to `listening` and
      // overwrite its ring.
      if (signal.aborted) return
      setVoicedMs(heardMs)
      setStep({ name: 'listening' })
    }
    const limits = { targetMs: TARGET_MS, maxMs: LIVE_SPEAKER_DEFAULTS.sampleMaxMs }
    try {
      const pcm = await recordVoiceSample({ ...limits, onProgress }, signal)
      setStep({ name: 'measuring' })
      const next = await measure(pcm)
      // Measuring takes time, and the run may have been given up meanwhile; its result is then
      // dropped.
      if (!signal.aborted) setStep(next)
    } catch (error) {
      // An abort is an expected end and not a problem to show.
      if (signal.aborted) return
      console.warn('[WhosHere] capture failed:', error)
      setStep({ name: 'problem', problem: { reason: 'failed' } })
    }
  }

  // Leaves the `confirm` step on success and on failure alike. `ConfirmPerson` relies on that,
  // because it does not clear its own busy state.
  async function add(sampleId: string, name: string, isOwner: boolean): Promise<void> {
    const reply = await desktop.offline.speakers
      .addPerson(sampleId, name, isOwner)
      .catch(logFailure('[WhosHere] not added:'))
    // The reply carries the whole new list, which replaces the old one, so nothing has to be
    // merged here.
    if (reply?.ok) setPeople(reply.people)
    // Only the code `FULL` gets its own explanation; another refusal or no reply counts as
    // `failed`. The value is unused when the person was added.
    const problem = reply?.ok === false && reply.code === 'FULL' ? 'full' : 'failed'
    setStep(reply?.ok ? { name: 'added', person: name } : { name: 'problem', problem: { reason: problem } })
  }

  async function remove({ id }: LiveSpeakerPersonView): Promise<void> {
    const left = await desktop.offline.speakers.removePerson(id).catch(logFailure('[WhosHere] not removed:'))
    // Without a returned list the old one stays, so somebody who could not be removed remains
    // visible. An empty list is truthy and does clear it.
    if (left) setPeople(left)
  }

  // An effect event lets the effect call `listen` without listing it as a dependency. `listen` is
  // a new function on every render, and as a dependency it would restart the recording each time.
  const begin = useEffectEvent(() => void listen())
  useEffect(() => begin(), [])

  return (
    <>
      {(step.name === 'opening' || step.name === 'listening' || step.name === 'measuring') && (
        <div className="flex items-center gap-5 py-2">
          <ListeningRing progress={voicedMs / TARGET_MS} label={t('voiceListening')} />
          <p role="status" className="text-lead">
            {t(STATUS_KEYS[step.name])}
          </p>
        </div>
      )}
      {step.name === 'problem' && (
        <>
          <Alert>{problemText(step.problem, people, t)}</Alert>
          <DialogFooter>
            <Button ref={takeLostFocus} variant="main" onClick={() => void listen()}>
              {t('voiceAgain')}
            </Button>
          </DialogFooter>
        </>
      )}
      {step.name === 'confirm' && (
        <ConfirmPerson
          asksOwner={askOwner && !people.some(({ you }) => you)}
          ownerName={ownerName}
          onConfirm={(name, isOwner) => add(step.sampleId, name, isOwner)}
        />
      )}
      {step.name === 'added' && (
        <>
          <p role="status">{t('whosHereAdded', { name: step.person })}</p>
          <DialogFooter>
            <Button variant="ghost" onClick={() => void listen()}>
              {t('whosHereAnother')}
            </Button>
            <Button ref={takeLostFocus} variant="main" onClick={onDone}>
              {t('voiceDone')}
            </Button>
          </DialogFooter>
        </>
      )}
      <PeopleHere people={people} onRemove={remove} />
    </>
  )
}

/**
 * Turns a recording into the step that follows it. A good sample leads to `confirm` with the id
 * that `add` sends back later. A refused check is passed on whole, so the `personId` of a
 * `sounds-like` result reaches `problemText`.
 */
async function measure(pcm: Uint8Array): Promise<Step> {
  const sample = await desktop.offline.speakers.sample({ pcm }).catch(logFailure('[WhosHere] not measured:'))
  if (!sample?.ok) {
    const reason = sample?.code === 'NO_MODELS' ? 'too-quiet' : 'failed'
    return { name: 'problem', problem: { reason } as Problem }
  }
  return sample.check.ok ? { name: 'confirm', sampleId: sample.sampleId } : { name: 'problem', problem: sample.check }
}

/**
 * `sounds-like` is missing on purpose: its text may need a name, so `problemText` handles it
 * before looking here.
 */
const PROBLEM_KEYS = {
  'too-quiet': 'whosHereTooQuiet',
  'two-voices': 'whosHereTwoVoices',
  failed: 'whosHereFailed',
  full: 'whosHereFull',
} as const

function problemText(
  problem: Problem,
  people: readonly LiveSpeakerPersonView[],
  t: ReturnType<typeof useT<typeof conversationWords>>['t'],
): string {
  if (problem.reason !== 'sounds-like') return t(PROBLEM_KEYS[problem.reason])
  // The name is looked up on each render. If that person is not in the list, or has been removed
  // since, the text speaks of somebody without a name.
  const name = people.find(({ id }) => id === problem.personId)?.name
  return name ? t('whosHereSoundsLike', { name }) : t('whosHereSoundsLikeSomebody')
}

interface ConfirmPersonProps {
  /**
   * True only while the caller wants to know and nobody in the list is marked as the user, so two
   * people are not both offered as the user.
   */
  asksOwner: boolean
  ownerName: string | null
  onConfirm(name: string, isOwner: boolean): Promise<void>
}

function ConfirmPerson({ asksOwner, ownerName, onConfirm }: ConfirmPersonProps) {
  const { t } = useT(conversationWords)
  // When the question is asked, the form starts from the guess that the voice is the user's own,
  // with the first name filled in if it is known. Otherwise it starts empty and not as the owner.
  const [isOwner, setOwner] = useState(asksOwner)
  const [name, setName] = useState(asksOwner ? (ownerName ?? '') : '')
  // Set once the checkbox has been used. From then on typing no longer changes the answer.
  const [hasAnswered, setAnswered] = useState(false)
  const [isAdding, setAdding] = useState(false)
  const id = useId()

  /** Whoever types another name adds somebody else, and those words must not become the user's own. */
  function type(typed: string): void {
    setName(typed)
    // Runs on each keystroke, so the tick can go and come back: with the owner name "Anna", typing
    // "Ann" clears it and "Anna" sets it again.
    if (asksOwner && ownerName && !hasAnswered) setOwner(isNameOf(typed, ownerName))
  }
  /** The user's own name must not end up on somebody else. */
  function answerOwner(isTheirs: boolean): void {
    setAnswered(true)
    setOwner(isTheirs)
    // Fills an empty field only; a name that has been typed is kept.
    if (isTheirs && !name) setName(ownerName ?? '')
    // Clears just the exact first name that was filled in. A longer name such as "Anna Berg"
    // stays.
    if (!isTheirs && name === ownerName) setName('')
  }
  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault()
    // Pressing Enter submits the form as well, so blank names and a second submit during the call
    // are stopped here too.
    if (!name.trim() || isAdding) return
    setAdding(true)
    // The busy state is not reset afterwards, because `onConfirm` moves to another step and this
    // form is then removed.
    await onConfirm(name.trim(), isOwner)
  }

  return (
    <form className="flex flex-col gap-4" onSubmit={submit}>
      <div className="flex flex-col gap-1.5">
        <Label htmlFor={id}>{t(isOwner ? 'whosHereOwnName' : 'whosHereName')}</Label>
        <Input
          id={id}
          autoFocus
          // Whoever types means another name than the one that stands there.
          onFocus={(event) => event.currentTarget.select()}
          dir="auto"
          maxLength={80}
          value={name}
          onChange={(event) => type(event.target.value)}
        />
      </div>
      {asksOwner && (
        <Label className="flex items-center gap-2.5">
          <Checkbox checked={isOwner} onCheckedChange={(checked) => answerOwner(checked === true)} />
          {t('whosHereThisIsMe')}
        </Label>
      )}
      <DialogFooter>
        <Button type="submit" variant="main" disabled={!name.trim()} loading={isAdding}>
          {t('whosHereAdd')}
        </Button>
      </DialogFooter>
    </form>
  )
}

/** With a family name, too. */
function isNameOf(typed: string, firstName: string): boolean {
  // The space added to both sides makes whole words match: "anna berg " starts with "anna ", but
  // "annabel " does not. An emptied field does not match "anna " either.
  return `${foldWords(typed)} `.startsWith(`${foldWords(firstName)} `)
}

interface PeopleHereProps {
  people: readonly LiveSpeakerPersonView[]
  onRemove(person: LiveSpeakerPersonView): void
}

function PeopleHere({ people, onRemove }: PeopleHereProps) {
  const { t } = useT(conversationWords)
  // With nobody named yet, the heading and its border are left out too.
  if (people.length === 0) return null
  return (
    <section aria-label={t('whosHereNow')} className="border-line border-t pt-3">
      <h3 className="text-small text-tx2">{t('whosHereNow')}</h3>
      <ul className="mt-1.5 flex flex-wrap gap-1.5">
        {people.map((person) => (
          <li key={person.id} className="flex h-8 min-w-0 items-center rounded-chip bg-fill ps-2.5">
            <bdi className="truncate">{person.name}</bdi>
            <IconButton size="sm" label={t('whosHereRemove', { name: person.name })} onClick={() => onRemove(person)}>
              <X />
            </IconButton>
          </li>
        ))}
      </ul>
    </section>
  )
}
