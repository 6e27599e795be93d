import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES, FLOATING_PANEL_CLASSES } from '@renderer/components/ui/floating'
import { Input } from '@renderer/components/ui/Input'
import { liveCollections, normalCollectionName, sortCollections } from '@renderer/lib/collections/lists'
import { isKnownIn } from '@renderer/lib/collections/mixed-filing'
import { useCollectionActions, useCollections } from '@renderer/lib/collections/queries'
import { collectionNameTaken } from '@renderer/lib/collections/requests'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { refreshAfterAnswer } from '@renderer/lib/suggestions/queries'
import { answerNewCollection, undoInboxDismissal } from '@renderer/lib/suggestions/requests'
import type { Collection } from '@shared/cloud/collections'
import type { InboxNewCollectionCard } from '@shared/cloud/suggestions'
import { type KeyboardEvent, useId, useState } from 'react'
import {
  AnswerButton,
  cardKey,
  InboxSection,
  type Outcome,
  RecordingTitle,
  type SectionProps,
  TriageRow,
  useSection,
} from './inbox'
import { inboxWords } from './words'

const OPTIONS_SHOWN = 6
const RECORDINGS_SHOWN = 3

type NamedCollection = Pick<Collection, 'id' | 'name'>

export function NewCollectionsSection(props: SectionProps<InboxNewCollectionCard>) {
  const { t } = useT(inboxWords)
  const { answers, turnDown, items } = useSection(props)
  if (items.length === 0) return null
  return (
    <InboxSection
      id="new-collections"
      title={t('v2InboxNewCollections')}
      count={answers.countUnanswered(items, cardKey)}
    >
      {items.map((card) => (
        <NewCollectionCard key={card.key} card={card} answers={answers} turnDown={turnDown} />
      ))}
    </InboxSection>
  )
}

/** The live collections whose name or another name holds the text; the one of that very name first. */
function nameOptions(collections: readonly Collection[], typed: string): Collection[] {
  const text = normalCollectionName(typed)
  if (text === '') return []
  const names = ({ name, aliases }: Collection) => [name, ...(aliases ?? [])].map(normalCollectionName)
  const fitting = sortCollections(liveCollections(collections)).filter((each) =>
    names(each).some((name) => name.includes(text)),
  )
  const isSame = ({ name }: Collection) => normalCollectionName(name) === text
  return [...fitting.filter(isSame), ...fitting.filter((each) => !isSame(each))].slice(0, OPTIONS_SHOWN)
}

interface NewCollectionCardProps extends Pick<ReturnType<typeof useSection>, 'answers' | 'turnDown'> {
  card: InboxNewCollectionCard
}

/** Makes a collection of recordings that mention the same, or puts them into one that is there. */
function NewCollectionCard({ card, answers, turnDown }: NewCollectionCardProps) {
  const { t, locale } = useT(inboxWords)
  const { collections } = useCollections()
  const { addRecordings, removeRecordings, deleteCollection } = useCollectionActions()
  const [name, setName] = useState(card.name)
  const [picked, setPicked] = useState<NamedCollection | null>(null)
  /** The option that Enter takes; -1 while the list is closed. */
  const [active, setActive] = useState(-1)
  const listId = useId()
  const options = nameOptions(collections, name)
  const isListShown = active >= 0 && options.length > 0
  const state = answers.stateOf(card.key)
  const mediaIds = card.recordings.map(({ mediaId }) => mediaId)

  function pick(collection: NamedCollection) {
    setPicked(collection)
    setName(collection.name)
    setActive(-1)
  }

  const make = () =>
    answers.run(card.key, 'accepted', async () => {
      try {
        const answer = { key: card.key, decision: 'accepted', name: name.trim(), mediaIds } as const
        const { project, filed } = await answerNewCollection(answer)
        refreshAfterAnswer({ recordings: true })
        return project ? made(project, filed) : undefined
      } catch (error) {
        // No failure: the recordings can go into the one that has the name.
        const existing = collectionNameTaken(error)
        if (!existing) throw error
        pick(existing)
        return undefined
      }
    })
  const made = ({ id, name }: NamedCollection, count: number): Outcome => ({
    message: t('v2InboxCollectionMade', { name, count }),
    tone: 'good',
    async undo() {
      // In this order, both can be tried again.
      await undoInboxDismissal('new_collection', card.key)
      await deleteCollection(id)
      refreshAfterAnswer({ recordings: true })
    },
  })

  /** Undo takes out what was added here, and nothing that was filed before. */
  const addTo = ({ id, name }: NamedCollection) =>
    answers.run(card.key, 'add', async () => {
      const added = card.recordings.filter((recording) => !isKnownIn(id, recording)).map(({ mediaId }) => mediaId)
      const count = await addRecordings(id, mediaIds)
      refreshAfterAnswer({ recordings: true })
      async function undo() {
        await removeRecordings(id, added, { isUndo: true })
        refreshAfterAnswer()
      }
      return {
        // All of them may have been filed there meanwhile.
        message: count > 0 ? t('v2InboxCollectionFilled', { name, count }) : t('v2InboxAddedTo', { name }),
        tone: 'good',
        // Another number says that this page's list was out of date.
        ...(count === added.length && count > 0 && { undo }),
      }
    })
  const reject = () =>
    answers.run(card.key, 'rejected', async () => {
      await answerNewCollection({ key: card.key, decision: 'rejected', name: card.name, mediaIds })
      refreshAfterAnswer()
      return turnDown('new_collection', card.key)
    })

  function onKeyDown(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step && options.length > 0) {
      event.preventDefault()
      setActive(isListShown ? (active + step + options.length) % options.length : 0)
    }
    if (event.key === 'Escape' && isListShown) {
      event.stopPropagation()
      setActive(-1)
    }
    if (event.key !== 'Enter') return
    event.preventDefault()
    const option = isListShown ? options[active] : undefined
    if (option) pick(option)
    else if (picked) void addTo(picked)
    else if (name.trim()) void make()
  }

  const rest = card.recordings.length - RECORDINGS_SHOWN
  const terms = new Intl.ListFormat(locale, { type: 'conjunction' }).format(
    card.terms.map((term) => t('v2InboxNewTerm', { term })),
  )
  return (
    <TriageRow
      state={state}
      onUndo={() => answers.undo(card.key)}
      about={
        <>
          {card.recordings.slice(0, RECORDINGS_SHOWN).map(({ transcriptId, title }) => (
            <RecordingTitle key={transcriptId} title={title} transcriptId={transcriptId} />
          ))}
          {rest > 0 && <span>{t('v2InboxMoreEvidence', { count: rest })}</span>}
        </>
      }
      buttons={
        <>
          {picked ? (
            <AnswerButton state={state} which="add" triage="accept" onClick={() => void addTo(picked)}>
              {t('v2InboxNewAddTo', { name: picked.name })}
            </AnswerButton>
          ) : (
            <AnswerButton
              state={state}
              which="accepted"
              triage="accept"
              disabled={!name.trim()}
              onClick={() => void make()}
            >
              {t('v2InboxNewMake')}
            </AnswerButton>
          )}
          {card.existing && !picked && (
            <AnswerButton state={state} which="add" onClick={() => card.existing && void addTo(card.existing)}>
              {t('v2InboxNewAddTo', { name: card.existing.name })}
            </AnswerButton>
          )}
          <AnswerButton state={state} which="rejected" triage="reject" onClick={() => void reject()}>
            {t('v2InboxNotThis')}
          </AnswerButton>
        </>
      }
    >
      <span className="wrap-anywhere">{t('v2InboxNewQuestion', { count: card.recordings.length, terms })}</span>
      <span className="relative my-1.5 block max-w-80">
        <Input
          role="combobox"
          value={name}
          aria-label={t('v2InboxNewName')}
          aria-expanded={isListShown}
          aria-controls={listId}
          aria-activedescendant={isListShown ? `${listId}-${active}` : undefined}
          onKeyDown={onKeyDown}
          onBlur={() => setActive(-1)}
          onChange={({ currentTarget }) => {
            setName(currentTarget.value)
            setPicked(null)
          }}
          className="h-8"
        />
        {isListShown && (
          <div
            id={listId}
            role="listbox"
            className={cn(FLOATING_PANEL_CLASSES, 'absolute inset-x-0 top-full mt-1 p-1.5')}
          >
            {options.map((option, index) => (
              <div
                key={option.id}
                id={`${listId}-${index}`}
                role="option"
                tabIndex={-1}
                aria-selected={index === active}
                // Before the field loses the focus, which closes the list.
                onMouseDown={(event) => {
                  event.preventDefault()
                  pick(option)
                }}
                className={cn(ENTRY_CLASSES, index === active && 'bg-here')}
              >
                <bdi className="truncate">{option.name}</bdi>
              </div>
            ))}
          </div>
        )}
      </span>
    </TriageRow>
  )
}
