import type { AppliedSpelling, SpellingSuggestionGroup, Spellings } from '@bridge/namespaces/offline/spelling'
import { Button } from '@renderer/components/ui/Button'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import { useReaderPage } from '@renderer/lib/reader/page'
import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ArrowRight, X } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import { ShowAllButton } from '../../speakers/ShowAllButton'
import { useSteadyFocus } from '../../summary/use-steady-focus'
import { spellingWords } from './words'

const PLACES_SHOWN = 3

/** The words of a recording on this computer that the person's dictionary spells differently. */
export function SpellingSuggestions({ id, stagingId }: { id: string; stagingId: StagingId }) {
  const { t } = useT(spellingWords)
  const view = useSpellings(id, stagingId)
  const { suggestions, autoApplied, problem } = view
  const section = useRef<HTMLElement>(null)
  const steadyFocus = useSteadyFocus(section, 'li[data-spelling]')
  const [undo, isUndoing] = useBusyAction(view.undoApplied)
  if (suggestions.length === 0 && autoApplied.length === 0) return null

  return (
    <section
      ref={section}
      aria-label={t('readerSpelling')}
      className="ms-4.5 flex flex-col gap-3 pb-5"
      {...steadyFocus}
    >
      {suggestions.length > 0 && (
        <Disclosure title={t('readerSpellingFound', { count: suggestions.length })}>
          <ul className="flex flex-col gap-4">
            {suggestions.map((group) => (
              <Suggestion key={group.key} group={group} view={view} />
            ))}
          </ul>
        </Disclosure>
      )}
      {autoApplied.length > 0 && (
        <Disclosure title={t('readerSpellingApplied', { count: autoApplied.length })} className="flex flex-col gap-2">
          <ul>
            {autoApplied.map((spelling) => (
              <li key={`${spelling.from}|${spelling.to}`}>
                <Spelling spelling={spelling} />
              </li>
            ))}
          </ul>
          <Button size="sm" className="self-start" loading={isUndoing} onClick={() => void undo()}>
            {t('readerSpellingUndo')}
          </Button>
        </Disclosure>
      )}
      {problem && (
        <p role="alert" className="text-bad">
          {t(problem)}
        </p>
      )}
    </section>
  )
}

function Suggestion({ group, view }: { group: SpellingSuggestionGroup; view: SpellingsView }) {
  const { t } = useT(spellingWords)
  const { key, from, to, count, occurrences } = group
  const [showsAll, setShowsAll] = useState(false)
  const [accept, isAccepting] = useBusyAction(() => view.accept({ key }))
  return (
    <li data-spelling className="flex flex-col gap-1.5">
      <div className="flex items-center gap-2">
        <Spelling spelling={group} />
        <Button
          size="sm"
          loading={isAccepting}
          aria-label={t('readerSpellingReplaceLabel', { from, to })}
          onClick={() => void accept()}
        >
          {t(count > 1 ? 'readerSpellingReplaceAll' : 'readerSpellingReplace')}
        </Button>
        <IconButton size="sm" label={t('readerSpellingKeep', { from })} onClick={() => void view.dismiss(key)}>
          <X />
        </IconButton>
      </div>
      <ul className="flex flex-col gap-1 text-small text-tx2">
        {occurrences.slice(0, showsAll ? undefined : PLACES_SHOWN).map((place) => (
          <Place
            key={place.id}
            place={place}
            onReplace={count > 1 ? () => view.accept({ ids: [place.id] }) : undefined}
          />
        ))}
      </ul>
      {count > PLACES_SHOWN && <ShowAllButton showsAll={showsAll} count={count} onChange={setShowsAll} />}
    </li>
  )
}

function Spelling({ spelling: { from, to, count } }: { spelling: AppliedSpelling }) {
  const { t } = useT(spellingWords)
  return (
    <p className="wrap-anywhere me-auto flex min-w-0 flex-wrap items-center gap-x-2">
      <bdi className="text-tx2">{from}</bdi>
      <ArrowRight aria-hidden className="size-3.5 text-tx3 rtl:-scale-x-100" />
      <bdi className="font-label">{to}</bdi>
      <span className="text-small text-tx3">{t('readerSpellingPlaces', { count })}</span>
    </p>
  )
}

interface PlaceProps {
  place: SpellingSuggestionGroup['occurrences'][number]
  onReplace: (() => Promise<void>) | undefined
}

function Place({ place: { time, before, original, after }, onReplace }: PlaceProps): ReactNode {
  const { t } = useT(spellingWords)
  const { showMoment } = useReaderPage()
  const [replace, isReplacing] = useBusyAction(async () => onReplace?.())
  const clock = clockText(time)
  return (
    <li className="flex items-baseline gap-3">
      <button
        type="button"
        aria-label={t('readerSpellingShow', { time: clock })}
        className="shrink-0 rounded-mark text-tx3 tabular-nums hover:text-acctx"
        onClick={() => showMoment(time)}
      >
        {clock}
      </button>
      <span dir="auto" className="wrap-anywhere min-w-0">
        {before}
        <strong className="font-label text-tx">{original}</strong>
        {after}
      </span>
      {onReplace && (
        <Button
          variant="link"
          size="sm"
          className="ms-auto"
          disabled={isReplacing}
          aria-label={t('readerSpellingReplaceOneLabel', { from: original, time: clock })}
          onClick={() => void replace()}
        >
          {t('readerSpellingReplace')}
        </Button>
      )}
    </li>
  )
}

const NO_SPELLINGS: Spellings = { suggestions: [], autoApplied: [], busy: false }
const BUSY_INTERVAL_MS = 5 * SECOND

interface SpellingsView extends Spellings {
  /** Why the last change was not made. */
  problem: MessageKey<typeof spellingWords> | null
  /** Everywhere, or only in one place. */
  accept(pick: { key: string } | { ids: string[] }): Promise<void>
  dismiss(key: string): Promise<void>
  undoApplied(): Promise<void>
}

function useSpellings(id: string, clientStagingId: StagingId): SpellingsView {
  const queries = useQueryClient()
  const queryKey = queryKeys.spellings(id)
  const { queue } = desktop.offline
  const [problem, setProblem] = useState<SpellingsView['problem']>(null)
  const { data = NO_SPELLINGS } = useQuery({
    queryKey,
    queryFn: async () => {
      const reply = await queue.spellingSuggestions({ clientStagingId })
      if (!reply.ok && reply.code !== 'NOT_LOCAL') console.warn('[spelling] no suggestions:', reply.error)
      return reply.ok ? reply : NO_SPELLINGS
    },
    retry: (_count, error) => !isUnserved(error),
    // Nothing tells when the work on the transcript has ended.
    refetchInterval: ({ state }) => (state.data?.busy ? BUSY_INTERVAL_MS : false),
  })

  async function change(request: Promise<IpcResult<unknown, string>>) {
    setProblem(null)
    const reply = await request.catch((error: unknown) => ({ ok: false as const, code: 'REJECTED', error }))
    if (!reply.ok) {
      console.warn('[spelling] not changed:', reply.error)
      setProblem(reply.code === 'BUSY' ? 'readerSpellingBusy' : 'readerSpellingFailed')
    }
    await queries.invalidateQueries({ queryKey })
  }

  return {
    ...data,
    problem,
    accept: (pick) => change(queue.acceptSpellingSuggestions({ clientStagingId, ...pick })),
    dismiss: (key) => change(queue.dismissSpellingSuggestion({ clientStagingId, key })),
    undoApplied: () => change(queue.undoAutoSpellings({ clientStagingId })),
  }
}
