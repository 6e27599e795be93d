/** What is known of somebody's voice, and what can be done about it. */

import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { PlaySampleButton, type SamplePlayer, useSamplePlayer } from '@renderer/components/voice/sample-player'
import { VoiceConfirmDialog } from '@renderer/components/voice/VoiceConfirmDialog'
import { formatDate, relativeWhen } from '@renderer/lib/dates'
import { logFailure } from '@renderer/lib/desktop'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { refreshPeopleAndVoices, useCancelVoiceRequest, useForgetVoice } from '@renderer/lib/people/queries'
import { useDeviceOnlyVoices, useVoiceProfiles } from '@renderer/lib/voice/queries'
import {
  fetchVoiceSampleAudio,
  markVoiceProfileSeen,
  resyncLocalVoiceprint,
  setVoiceSamplePreferred,
} from '@renderer/lib/voice/requests'
import type { PersonDetail } from '@shared/cloud/people'
import type { PersonVoice, PersonVoiceSample } from '@shared/cloud/voices'
import { AudioLines, Mic, Star } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import { AskVoiceDialog, canEmailRequest, emailWaitOf } from './AskVoiceDialog'
import { DeviceOnlyVoiceRow } from './DeviceOnlyVoices'
import { PanelSection } from './PersonActivity'
import { RecordInPersonDialog, useRecordInPerson } from './RecordInPerson'
import { voiceAskWords, voiceSampleWords } from './voice-words'

interface PersonVoicePanelProps {
  person: PersonDetail
  onOpenYou(): void
}

/**
 * Picks what to show from voice.status: no voice, removed or lapsed, asked, and approved each have
 * their own block, and a status outside these draws none. Voices kept on this device stand above
 * that block and the list of samples below it, whatever the status. The two dialogs are mounted
 * only while their flag is set, so each opening starts with fresh state.
 */
export function PersonVoicePanel({ person, onOpenYou }: PersonVoicePanelProps) {
  const { t } = useT(voiceAskWords)
  const { data: profiles } = useVoiceProfiles()
  const [isAsking, setAsking] = useState(false)
  const [isRecording, setRecording] = useState(false)
  const inPerson = useRecordInPerson(person)
  // Device-only voices come as one list for everybody, so they are narrowed to this person by key.
  // They also count as something to show: with one of them here and no voice, the "no voice"
  // sentence is left out.
  const keptHere = useDeviceOnlyVoices().filter(({ personKey }) => personKey === person.key)
  // The defaults cover a person whose detail carries no voice fields. They replace undefined only.
  const { name, voice = null, voiceSamples = [] } = person
  // This has to stay above the early return below, because React needs the same hooks to run in
  // the same order on every render.
  useMarkSeen(voice)

  // The comparison with true keeps asking off while the profiles are still loading, when profiles
  // is undefined, so no button appears that might have to vanish again.
  const canAsk = profiles?.askEnabled === true && !person.notPerson
  // The panel disappears only when there is neither a state to tell nor a step to offer. A removed
  // voice, for example, still gets its sentence when asking is off and nothing can be recorded.
  if (!voice && !canAsk && keptHere.length === 0 && !inPerson.offered) return null
  // Gives false instead of a button when asking is off. React draws nothing for false, so callers
  // can place the result without a check of their own.
  const ask = (label: string) =>
    canAsk && (
      <Button size="sm" onClick={() => setAsking(true)}>
        {label}
      </Button>
    )
  const record = (label: string) => (
    <Button data-quiet variant="ghost" size="sm" onClick={() => setRecording(true)}>
      {label}
    </Button>
  )
  return (
    <PanelSection title={t('voiceTitle')}>
      {keptHere.map((kept) => (
        <DeviceOnlyVoiceRow key={kept.id} voice={kept} />
      ))}
      {!voice && (
        <VoiceState text={keptHere.length === 0 && t('noVoice')}>
          {ask(t('ask'))}
          {inPerson.offered && record(t('recordTogether'))}
        </VoiceState>
      )}
      {(voice?.status === 'removed' || voice?.status === 'lapsed') && (
        <VoiceState text={t(voice.status)}>
          {ask(t('askAgain'))}
          {inPerson.offered && record(t('recordTogether'))}
        </VoiceState>
      )}
      {voice?.status === 'asked' && (
        <OpenRequest person={person} voice={voice} canAsk={canAsk} onAsk={() => setAsking(true)} />
      )}
      {voice?.status === 'approved' && (
        <VoiceState
          text={
            <>
              {t('saved', { name })} {voice.newlyApproved && <Badge>{t('newMark')}</Badge>}
            </>
          }
        >
          {inPerson.another && record(t('recordAnother'))}
          <ForgetVoice name={name} voice={voice} samples={voiceSamples} />
        </VoiceState>
      )}
      {/* The open request for a first sample stands above already. */}
      <PersonVoiceSamples
        name={name}
        samples={voiceSamples.filter(({ profileId }) => voice?.status !== 'asked' || profileId !== voice.profileId)}
      />
      {isAsking && <AskVoiceDialog person={person} onOpenYou={onOpenYou} onClose={() => setAsking(false)} />}
      {isRecording && <RecordInPersonDialog person={person} onClose={() => setRecording(false)} />}
    </PanelSection>
  )
}

/**
 * A text of false leaves the paragraph out, and a row whose children all came to nothing is hidden
 * by its empty: class, so no stray margin remains. The negative margin applies only when the first
 * child is a quiet button, to line its words up with the text.
 */
function VoiceState({ text, children }: { text: ReactNode; children: ReactNode }) {
  return (
    <>
      {text && <p className="wrap-anywhere text-pretty">{text}</p>}
      {/* A quiet button has room around its words, which then stand under the text. */}
      <div className="mt-2 flex flex-wrap gap-1.5 *:first:data-quiet:-ms-2.5 empty:hidden">{children}</div>
    </>
  )
}

/** The mark of a new voice goes with the next reading, not while the user looks at it. */
function useMarkSeen(voice: PersonVoice | null) {
  // The effect depends on the id and not on the voice object, so a refetch that brings an equal
  // voice in a new object doesn't send the mark again. For a voice that isn't new the id is null
  // and nothing is sent. A failure is only logged, since the user has nothing to do about it.
  const newId = voice?.newlyApproved ? voice.profileId : null
  useEffect(() => {
    if (newId) markVoiceProfileSeen(newId).catch(logFailure('[People] voice not marked as seen:'))
  }, [newId])
}

interface OpenRequestProps {
  person: PersonDetail
  voice: PersonVoice
  canAsk: boolean
  onAsk(): void
}

/**
 * Both ask buttons call the same onAsk and so open the same dialog; they differ in their words and
 * in when they appear. The email one also needs canEmailRequest, while the link one needs canAsk
 * alone. Cancelling needs neither, so an open request can be withdrawn even after asking was
 * switched off.
 */
function OpenRequest({ person, voice, canAsk, onAsk }: OpenRequestProps) {
  const { t, locale } = useT(voiceAskWords)
  const { data: profiles } = useVoiceProfiles()
  const { run, pending } = useCancelRequestAction(person.name)
  // Without email asking or without an address there is no wait to speak of, so the line with the
  // date is left out. Otherwise emailWaitOf decides, and a null from it drops the line as well.
  const wait = profiles?.askEmailEnabled && person.email ? emailWaitOf(person) : null
  const dateOf = (value: string | null) => formatDate(value, 'date', locale)
  return (
    <>
      <VoiceState text={t('asked', { date: dateOf(voice.expiresAt) })}>
        {canAsk && canEmailRequest(profiles, person) && (
          <Button size="sm" onClick={onAsk}>
            {t('emailAgain')}
          </Button>
        )}
        {canAsk && (
          <Button size="sm" onClick={onAsk}>
            {t('copyNewLink')}
          </Button>
        )}
        <Button variant="ghost" size="sm" loading={pending} onClick={() => run(voice.profileId)}>
          {t('cancelRequest')}
        </Button>
      </VoiceState>
      {wait && (
        <p className="mt-1 text-small text-tx3">{t('emailAgainFrom', { name: person.name, date: dateOf(wait) })}</p>
      )}
    </>
  )
}

/**
 * Used for the open request above and for each asked sample. Every caller gets its own pending
 * flag, so cancelling one row puts no spinner on the others. Errors end here as a toast and a
 * console warning, so callers needn't catch anything.
 */
function useCancelRequestAction(name: string) {
  const { t } = useT(voiceAskWords)
  const cancel = useCancelVoiceRequest()
  const [run, pending] = useBusyAction(async (profileId: string) => {
    try {
      await cancel(profileId)
      notify('success', t('cancelledToast'))
    } catch (error) {
      console.warn('[People] cancel voice request failed:', error)
      notify('error', t('errGeneric', { name }))
    }
  })
  return { run, pending }
}

interface ForgetVoiceProps {
  name: string
  voice: PersonVoice
  samples: readonly PersonVoiceSample[]
}

function ForgetVoice({ name, voice, samples }: ForgetVoiceProps) {
  const { t } = useT(voiceAskWords)
  const desktop = useT(voiceSampleWords)
  const forget = useForgetVoice()
  const [isOpen, setOpen] = useState(false)
  // Forgets the profiles one after another. The first failure ends the loop: the ids behind it are
  // not tried, the success toast is skipped, and the error goes on to whoever called onConfirm.
  // Ids handled before the failure stay forgotten. The Set keeps a profile from being forgotten
  // twice: with saved samples p1 and p2 and a voice p1 it holds p1 and p2, and with no samples it
  // still holds the voice's own id.
  async function forgetAll() {
    // The voiceprint must not outlive its samples.
    const ids = new Set([...approvedSamples(samples).map(({ profileId }) => profileId), voice.profileId])
    try {
      for (const id of ids) await forget(id)
    } finally {
      // Stands in finally because some profiles may be gone even when a later one failed, and the
      // local voiceprint has to follow those too.
      resyncLocalVoiceprint()
    }
    notify('success', desktop.t('voiceForgottenToast', { name }))
  }
  return (
    <>
      <Button data-quiet variant="ghost" size="sm" className="hover:text-bad" onClick={() => setOpen(true)}>
        {t('forget')}
      </Button>
      {isOpen && (
        <VoiceConfirmDialog
          title={t('forgetTitle', { name })}
          body={t('forgetBody')}
          confirmLabel={t('forget')}
          onConfirm={forgetAll}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  )
}

/**
 * Everything but an open request counts as saved. Forgetting a voice and the list below share this
 * rule, so a sample that is still being asked for is not among those collected to be forgotten.
 */
function approvedSamples(samples: readonly PersonVoiceSample[]): PersonVoiceSample[] {
  return samples.filter(({ status }) => status !== 'asked')
}

/**
 * Saved samples come first and open requests after them, each group in the order it arrived. One
 * player serves all rows, and the soundKey of a button tells its sound from the others.
 */
function PersonVoiceSamples({ name, samples }: { name: string; samples: readonly PersonVoiceSample[] }) {
  const { t } = useT(voiceSampleWords)
  const player = useSamplePlayer()
  if (samples.length === 0) return null
  // The star depends on the number of saved samples, not of all samples. One saved sample beside
  // two open requests has isOnly true and shows no star, as there is nothing to prefer it to.
  const saved = approvedSamples(samples)
  return (
    <ul aria-label={t('voiceSamplesTitle')} className="mt-2">
      {saved.map((sample) => (
        <SampleRow key={sample.profileId} sample={sample} player={player} isOnly={saved.length === 1} />
      ))}
      {samples
        .filter(({ status }) => status === 'asked')
        .map((sample) => (
          <AskedRow key={sample.profileId} sample={sample} name={name} />
        ))}
    </ul>
  )
}

interface SampleRowProps {
  sample: PersonVoiceSample
  player: SamplePlayer
  isOnly: boolean
}

/**
 * A sample can have two sounds, the sample itself and the recorded consent. They get different
 * keys, the bare id and the id followed by "consent", so that the shared player can tell them
 * apart. Audio is fetched through load and not while the row is drawn.
 */
function SampleRow({ sample, player, isOnly }: SampleRowProps) {
  const { t, locale } = useT(voiceSampleWords)
  const { profileId: id, seconds, matchCount, lastMatchedAt, preferred } = sample
  const deviceKey = sampleDeviceKey(sample)
  // Sends the opposite of the current state, so a second press takes the preference back. The star
  // is drawn from the sample and not from local state: it changes when the refreshed data arrives
  // and stays as it was after a failure.
  const [prefer, isBusy] = useBusyAction(async () => {
    try {
      await setVoiceSamplePreferred(id, !preferred)
      refreshPeopleAndVoices()
    } catch (error) {
      console.warn('[People] sample not preferred:', error)
      notify('error', t('voiceSampleNotPreferred'))
    }
  })
  // Parts that don't apply are false and get filtered out before joining, so no separator is left
  // dangling. The test is against null, so a length of 0 is still told. A length of 12.6 seconds
  // is shown as 13.
  const facts = [
    relativeWhen(sample.at, locale),
    seconds !== null && t('voiceSampleSeconds', { seconds: Math.round(seconds) }),
    matchCount > 0
      ? t('voiceSampleMatched', { count: matchCount, when: relativeWhen(lastMatchedAt, locale) })
      : t('voiceSampleNotMatched'),
  ]
  return (
    <li className="flex min-h-11 items-center gap-3 py-1">
      {sample.hasSampleAudio ? (
        <PlaySampleButton
          player={player}
          soundKey={id}
          load={() => fetchVoiceSampleAudio(id)}
          label={t('voiceSamplePlay')}
        />
      ) : (
        <span className="grid size-7 shrink-0 place-items-center text-tx3">
          <AudioLines className="size-3.5" />
        </span>
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{t(deviceKey ?? 'voiceSample')}</span>
        <span className="block text-small text-tx3">{facts.filter(Boolean).join(' · ')}</span>
      </span>
      {sample.hasConsentClip && (
        <PlaySampleButton
          player={player}
          soundKey={`${id} consent`}
          load={() => fetchVoiceSampleAudio(id, 'consent')}
          label={t('voiceSamplePlayYes')}
        >
          {t('voiceSampleYes')}
        </PlaySampleButton>
      )}
      {!isOnly && (
        <IconButton
          size="sm"
          label={t('voiceSamplePrefer')}
          aria-pressed={preferred}
          loading={isBusy}
          onClick={prefer}
          className="-me-1.5"
        >
          <Star className={preferred ? 'fill-current text-acctx' : undefined} />
        </IconButton>
      )}
    </li>
  )
}

/**
 * An open request has no sound to play, so the row offers only its cancellation. The button's
 * words come from the asking texts, the rest from the sample texts, hence the two translators.
 */
function AskedRow({ sample, name }: { sample: PersonVoiceSample; name: string }) {
  const { t, locale } = useT(voiceSampleWords)
  const ask = useT(voiceAskWords)
  const { run, pending } = useCancelRequestAction(name)
  return (
    <li className="flex min-h-11 items-center gap-3 py-1">
      <span className="grid size-7 shrink-0 place-items-center text-tx3">
        <Mic className="size-3.5" />
      </span>
      <span className="min-w-0 flex-1 text-small text-tx2">
        {t('voiceSampleAsked', { date: formatDate(sample.expiresAt, 'date', locale) })}
      </span>
      <Button variant="ghost" size="sm" loading={pending} onClick={() => run(sample.profileId)} className="-me-2.5">
        {ask.t('cancelRequest')}
      </Button>
    </li>
  )
}

/**
 * The const assertion keeps the values as literal message keys, which lets the compiler check them
 * against voiceSampleWords in sampleDeviceKey.
 */
const PLATFORM_KEYS = {
  ios: 'voiceSampleOnIphone',
  android: 'voiceSampleOnAndroid',
  desktop: 'voiceSampleOnComputer',
  web: 'voiceSampleInBrowser',
} as const

/**
 * Works out the label from how the sample came about: in person it depends on the platform, by
 * link on where it was recorded. Null means that nothing can be said, and the row falls back to
 * the general label.
 */
function sampleDeviceKey(
  sample: Pick<PersonVoiceSample, 'method' | 'platform' | 'where'>,
): MessageKey<typeof voiceSampleWords> | null {
  // A missing platform, or one that has no entry in the table, ends as null through the last
  // operator.
  if (sample.method === 'in_person') return (sample.platform && PLATFORM_KEYS[sample.platform]) ?? null
  if (sample.method !== 'link' || !sample.where) return null
  // "calls" gives the computer label, and every other place that is set gives the phone label.
  return sample.where === 'calls' ? 'voiceSampleOnComputer' : 'voiceSampleOnPhone'
}
