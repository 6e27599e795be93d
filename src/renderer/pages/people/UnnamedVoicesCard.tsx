/*
 * Runs a search for unnamed speakers on a click and lets the user name each group found, wholly or
 * in part. The result and the user's answers live together in one query cache entry, which is the
 * only shared state. A group passes its answer up to the card, which writes it to that entry; the
 * list then draws the group as named or drops it. Naming itself goes through the service first,
 * and only a success is recorded as an answer. One audio player serves every listen button.
 */
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { useListenPlayer } from '@renderer/components/voice/use-listen-player'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { matchesQuery } from '@renderer/lib/people/model'
import { usePeopleList } from '@renderer/lib/people/queries'
import { queryClient } from '@renderer/lib/query-client'
import { findUnnamedVoices, KeptHereError, nameUnnamedVoices } from '@renderer/lib/voice/unnamed-voices'
import type { PersonRef, PersonSummary } from '@shared/cloud/people'
import type {
  UnnamedVoiceGroup,
  UnnamedVoiceMember,
  UnnamedVoiceNamed,
  UnnamedVoices,
  UnnamedVoiceTarget,
} from '@shared/cloud/voices'
import { collapseSpaces } from '@shared/summary/answer-text'
import { foldWords } from '@shared/text/fold'
import { useQuery } from '@tanstack/react-query'
import { Play, Sparkles, Square } from 'lucide-react'
import { useId, useRef, useState } from 'react'
import { AskVoiceDialog } from './AskVoiceDialog'
import { PanelSection } from './PersonActivity'
import { PanelForm, PickList } from './PersonForms'
import { voiceAskWords } from './voice-words'

/** What was found, with what the user has said to each group. Kept for the user while the window lives. */
interface Found {
  voices: UnnamedVoices
  /**
   * Keyed by group id. A group without an entry is still open, "not-sure" takes it off the list,
   * and a naming result keeps it there as a closing line.
   */
  answers: Record<string, UnnamedVoiceNamed | 'not-sure'>
}

type ListenPlayer = ReturnType<typeof useListenPlayer>

/** Finds speakers whom nobody has named, and names each of them everywhere at once. Nothing is asked before the click. */
export function UnnamedVoicesCard({ people }: { people: readonly PersonSummary[] }) {
  const { t } = useT(voiceAskWords)
  const userId = useAuthStore((state) => state.user?.id)
  // The user id is part of the key, so another account on the same window doesn't get to see these
  // groups.
  const queryKey = ['unnamed-voices', userId]
  // With enabled off, the search runs only through refetch. It also keeps the invalidation of all
  // queries after a naming from starting a new search, which would wipe the answers. The endless
  // gcTime lets the result survive leaving the page.
  const { data, error, isFetching, refetch } = useQuery({
    queryKey,
    // Every search begins with no answers, so a group that was set aside as "not sure" can come up
    // again.
    queryFn: async (): Promise<Found> => ({ voices: await findUnnamedVoices(), answers: {} }),
    enabled: false,
    retry: false,
    gcTime: Number.POSITIVE_INFINITY,
  })
  // Works from the entry as it is in the cache at that moment, so two answers given in quick
  // succession are both kept. With no entry the updater returns undefined and the cache is left
  // alone.
  function answer(id: string, given: Found['answers'][string]) {
    queryClient.setQueryData<Found>(
      queryKey,
      (found) => found && { ...found, answers: { ...found.answers, [id]: given } },
    )
  }
  // Groups are taken down while a search runs, and a half-filled name form goes with them. After a
  // failed repeat the earlier data is still there, so the old groups and the error can stand
  // together.
  return (
    <PanelSection title={t('unnamedTitle')}>
      {!data && <p className="text-pretty text-tx2">{t('unnamedIntro')}</p>}
      {data && !isFetching && <Groups found={data} people={people} onAnswer={answer} />}
      {isFetching ? (
        <p role="status" className="mt-2 flex items-center gap-2 text-tx2">
          <Spinner className="size-4" />
          {t('unnamedFinding')}
        </p>
      ) : (
        <>
          {error && (
            <p role="alert" className="mt-2 text-bad text-pretty">
              {t(failureKey(error))}
            </p>
          )}
          {/* New recordings come, and each search gets further than the one before. */}
          <Button
            variant={data ? 'ghost' : 'soft'}
            className={cn('mt-3', data && '-ms-3')}
            onClick={() => void refetch()}
          >
            {t(data ? 'unnamedFindAgain' : 'unnamedFind')}
          </Button>
        </>
      )}
      <p className="mt-3 text-pretty text-small text-tx3">{t('unnamedPrivacy')}</p>
    </PanelSection>
  )
}

/**
 * Only a KeptHereError has a reason to tell. Any other error gets the general message, and any
 * reason but "moving" is reported as unreadable.
 */
function failureKey(error: Error) {
  if (!(error instanceof KeptHereError)) return 'unnamedFailed'
  return error.reason === 'moving' ? 'unnamedMoving' : 'unnamedKeptUnreadable'
}

interface GroupsProps {
  found: Found
  people: readonly PersonSummary[]
  onAnswer(id: string, given: Found['answers'][string]): void
}

function Groups({ found: { voices, answers }, people, onAnswer }: GroupsProps) {
  const { t } = useT(voiceAskWords)
  const player = useListenPlayer()
  // Only "not sure" removes a group; named ones stay to show their result. Of 3 groups with one
  // named and one set aside, 2 remain. When none remain, the text depends on whether the search
  // had found any.
  const groups = voices.groups.filter(({ id }) => answers[id] !== 'not-sure')
  return (
    <>
      <audio {...player.audioProps} />
      {groups.length === 0 && (
        <p className="text-tx2">{t(voices.groups.length === 0 ? 'unnamedNone' : 'unnamedAllSeen')}</p>
      )}
      <ul>
        {groups.map((group) => {
          const answer = answers[group.id]
          // The filter above has already dropped "not-sure", but the compiler can't know that, and
          // the second test narrows the type to a naming result.
          if (answer && answer !== 'not-sure') return <NamedItem key={group.id} named={answer} people={people} />
          return (
            <GroupItem key={group.id} group={group} player={player} onAnswer={(given) => onAnswer(group.id, given)} />
          )
        })}
      </ul>
      {voices.failedRecordings > 0 && (
        <p className="mt-1 text-small text-tx3">{t('unnamedIncomplete', { count: voices.failedRecordings })}</p>
      )}
    </>
  )
}

function NamedItem({ named, people }: { named: UnnamedVoiceNamed; people: readonly PersonSummary[] }) {
  const { t } = useT(voiceAskWords)
  const [isAsking, setAsking] = useState(false)
  const { name, personKey, sample, skipped } = named
  // The naming result brings no address, so it is looked up in the list passed in. Somebody who
  // isn't in that list gets null, and the dialog opens without an address.
  const email = people.find(({ key }) => key === personKey)?.email ?? null
  return (
    <li className="py-2 ps-10">
      <p className="wrap-anywhere">{t('unnamedNamed', { name })}</p>
      {sample !== 'none' && (
        <p className="text-pretty text-small text-tx3">
          {t(sample === 'queued' ? 'unnamedQueued' : 'unnamedConsent', { name })}
        </p>
      )}
      {skipped > 0 && <p className="text-small text-tx3">{t('unnamedSkipped', { count: skipped })}</p>}
      {sample === 'needs_consent' && personKey && (
        <Button size="sm" className="mt-2" onClick={() => setAsking(true)}>
          {t('ask')}
        </Button>
      )}
      {isAsking && personKey && (
        <AskVoiceDialog person={{ key: personKey, name, email }} onClose={() => setAsking(false)} />
      )}
    </li>
  )
}

interface GroupItemProps {
  group: UnnamedVoiceGroup
  player: ListenPlayer
  onAnswer(given: Found['answers'][string]): void
}

/**
 * Shows a voice through its best clip and a few of its words, then offers the likely name, another
 * name or no answer. The buttons give way to the form while a name is being entered.
 */
function GroupItem({ group: { likely, members }, player, onAnswer }: GroupItemProps) {
  const { t } = useT(voiceAskWords)
  const [isNaming, setNaming] = useState(false)
  const nameButton = useRef<HTMLButtonElement>(null)
  // toSorted leaves the members in their cached order. With 4, 19 and 7 seconds of speech the
  // second member is played; a group without members has no listen button.
  const clearest = members.toSorted((a, b) => b.speechSec - a.speechSec)[0]
  // The first snippet of the first member who has one. With no snippets at all the quotation is
  // left out.
  const words = members.flatMap(({ snippets }) => snippets)[0]

  // Serves both the likely name and the form. It resolves to true only after success, which tells
  // the form whether the name was saved; failures become a toast and false. The whole group counts
  // as answered even if only some members were chosen.
  const [name, isBusy] = useBusyAction(async (chosen: readonly UnnamedVoiceMember[], target: UnnamedVoiceTarget) => {
    player.stop()
    try {
      const named = await nameUnnamedVoices(chosen, target)
      notify('success', t('unnamedNamedToast', { count: named.renamed, name: named.name }))
      onAnswer(named)
      // The name stands in transcripts, lists and search results.
      void queryClient.invalidateQueries()
      return true
    } catch (error) {
      console.warn('[People] unnamed voices not named:', error)
      notify('error', t('unnamedNotNamed'))
      return false
    }
  })
  // Stays on this side: the answer goes to the cache and the service isn't told. The sound is
  // stopped first because the row with its stop button is about to vanish.
  function leaveUnnamed() {
    player.stop()
    onAnswer('not-sure')
  }
  return (
    <li className="flex gap-3 py-2">
      {clearest && <ListenButton member={clearest} player={player} />}
      <div className="min-w-0 flex-1">
        {words && (
          <p dir="auto" className="wrap-anywhere text-pretty">
            “{words}”
          </p>
        )}
        <p className="text-small text-tx3">{t('unnamedIn', { count: members.length })}</p>
        {isNaming ? (
          <div className="mt-2">
            <NameForm
              members={members}
              player={player}
              onName={name}
              onClose={() => {
                setNaming(false)
                // The button isn't in the document while the form is open, so focus has to wait
                // until React has drawn it again. If the group has been answered meanwhile, the
                // ref is empty and nothing happens.
                requestAnimationFrame(() => nameButton.current?.focus())
              }}
            />
          </div>
        ) : (
          <div className="mt-2 flex flex-wrap gap-1">
            {likely && (
              <Button variant="ai" size="sm" loading={isBusy} onClick={() => void name(members, likely)}>
                <Sparkles />
                {likely.kind === 'you' ? t('unnamedMaybeYou') : t('unnamedMaybe', { name: likely.name })}
              </Button>
            )}
            <Button
              ref={nameButton}
              variant={likely ? 'ghost' : 'soft'}
              size="sm"
              disabled={isBusy}
              onClick={() => setNaming(true)}
            >
              {t(likely ? 'unnamedElse' : 'unnamedWho')}
            </Button>
            <Button variant="ghost" size="sm" disabled={isBusy} onClick={leaveUnnamed}>
              {t('unnamedNotSure')}
            </Button>
          </div>
        )}
      </div>
    </li>
  )
}

function ListenButton({ member, player }: { member: UnnamedVoiceMember; player: ListenPlayer }) {
  const { t } = useT(voiceAskWords)
  const { transcriptId, mediaId, speakerId, clip } = member
  // One transcript can have several unnamed speakers, so its id alone wouldn't do. The group's
  // main button and the same member's button in the form share this key and so both show when it
  // plays.
  const key = `${transcriptId} ${speakerId}`
  const isOn = player.state.key === key
  return (
    <span>
      <IconButton
        size="sm"
        variant="soft"
        className="rounded-round"
        label={t(isOn ? 'unnamedStop' : 'unnamedListen')}
        aria-busy={isOn && player.state.phase === 'loading'}
        onClick={() => player.listen(key, { mediaId, transcriptId, atSec: clip.start })}
      >
        {isOn ? <Square className="size-3 fill-current" /> : <Play className="size-3 fill-current" />}
      </IconButton>
      {player.state.failed === key && (
        <span role="alert" className="sr-only">
          {t('unnamedNoSound')}
        </span>
      )}
    </span>
  )
}

interface NameFormProps {
  members: readonly UnnamedVoiceMember[]
  player: ListenPlayer
  onName(members: readonly UnnamedVoiceMember[], target: UnnamedVoiceTarget): Promise<boolean | undefined>
  onClose(): void
}

/**
 * Takes a name for all members or for some of them. With several members each gets a checkbox and
 * a listen button, so that a wrongly grouped voice can be heard and left out. With nobody chosen,
 * both the suggestions and saving are unavailable.
 */
function NameForm({ members, player, onName, onClose }: NameFormProps) {
  const { t } = useT(voiceAskWords)
  // The page has only as many as somebody has scrolled to.
  const { people } = usePeopleList('recent', { loadAll: true })
  const id = useId()
  const [typed, setTyped] = useState('')
  // Holds the exceptions, so everybody is chosen at the start. Members are compared as objects,
  // and each change builds a new Set because React ignores a state that is the same object as
  // before.
  const [leftOut, setLeftOut] = useState<ReadonlySet<UnnamedVoiceMember>>(() => new Set())
  const chosen = members.filter((member) => !leftOut.has(member))
  const name = collapseSpaces(typed)
  // The user stands in the list as a person like the others; pick recognises the entry by its key
  // and turns it into the "you" target.
  const you: PersonRef = { key: '', name: t('youName') }
  const options = [...(name === '' ? [you] : []), ...people.filter((person) => matchesQuery(person, typed))]

  const pick = ({ key: personKey, name: known }: PersonRef) =>
    onName(chosen, personKey === '' ? { kind: 'you' } : { kind: 'person', personKey, name: known })
  async function submit(): Promise<boolean> {
    // A typed name that matches a known person after folding is given to that person and not sent
    // as a bare name. If several match, the first in the list is taken. This is why all people are
    // loaded: with a partial list a known name could be missed.
    const known = people.find((person) => foldWords(person.name) === foldWords(name))
    // Only a plain true counts as saved. onName may also resolve to undefined, which is treated
    // like a failure.
    return (await (known ? pick(known) : onName(chosen, { kind: 'name', name }))) === true
  }
  return (
    <PanelForm
      label={t('unnamedName')}
      value={typed}
      submitLabel={t('unnamedSave')}
      canSubmit={foldWords(name) !== '' && chosen.length > 0}
      onChange={setTyped}
      onSubmit={submit}
      onClose={onClose}
    >
      {chosen.length > 0 && <PickList options={options} onPick={pick} />}
      {members.length > 1 && (
        <ul className="flex flex-col gap-1">
          {members.map((member, index) => (
            <li key={`${member.transcriptId} ${member.speakerId}`} className="flex items-center gap-2.5">
              <Checkbox
                id={`${id}-${index}`}
                checked={!leftOut.has(member)}
                onCheckedChange={(checked) =>
                  setLeftOut((before) =>
                    checked === true
                      ? new Set([...before].filter((each) => each !== member))
                      : new Set([...before, member]),
                  )
                }
              />
              <label htmlFor={`${id}-${index}`} className="min-w-0 flex-1 truncate text-small">
                {t('unnamedAlsoIn', { title: member.title })}
              </label>
              <ListenButton member={member} player={player} />
            </li>
          ))}
        </ul>
      )}
    </PanelForm>
  )
}
