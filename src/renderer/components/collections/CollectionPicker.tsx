import { CollectionDot } from '@renderer/components/page/CollectionChip'
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { Input } from '@renderer/components/ui/Input'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { findCollectionNamed, liveCollections, sortCollections } from '@renderer/lib/collections/lists'
import { useCollectionActions, useCollections } from '@renderer/lib/collections/queries'
import { collectionNameTaken } from '@renderer/lib/collections/requests'
import { explainError } from '@renderer/lib/errors'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { COLLECTION_LIMITS, type Collection, type CollectionLabel } from '@shared/cloud/collections'
import { joinSentences } from '@shared/text/sentences'
import { Check, Plus } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { collectionFormWords } from './words'

interface CollectionPickerProps {
  chosenIds: readonly string[]
  /** Rejects when the change failed. */
  onToggle(collection: CollectionLabel, isOn: boolean): Promise<unknown>
}

/** The live collections with a tick on each chosen one. It knows nothing of recordings: its host files them. */
export function CollectionPicker({ chosenIds, onToggle }: CollectionPickerProps) {
  const { t } = useT(collectionFormWords)
  const { collections, isLoading } = useCollections()
  const { createCollection } = useCollectionActions()
  const [text, setText] = useState('')
  const [pendingIds, setPendingIds] = useState<ReadonlySet<string>>(new Set())
  const [error, setError] = useState<string | null>(null)
  const searchField = useRef<HTMLInputElement>(null)

  const live = sortCollections(liveCollections(collections))
  const shown = live.filter((collection) => matches(collection, text))
  const name = text.trim()
  // Until the list is there, Enter would make a new collection of what is meant to find one.
  const canCreate = !isLoading && name !== '' && !findCollectionNamed(live, name)

  async function toggle(collection: CollectionLabel, isOn: boolean) {
    if (pendingIds.has(collection.id)) return
    setError(null)
    setPendingIds((ids) => new Set(ids).add(collection.id))
    try {
      await onToggle(collection, isOn)
    } catch (reason) {
      console.warn('[collections] a tick was not saved:', reason)
      setError(joinSentences(t('v2ShellCollectionSaveFailed', { name: collection.name }), explainError(reason)))
    }
    setPendingIds((ids) => new Set([...ids].filter((id) => id !== collection.id)))
  }

  const [create, isCreating] = useBusyAction(async () => {
    const most = COLLECTION_LIMITS.name
    if (name.length > most) return setError(t('v2CollectionsNameLong', { most }))
    setError(null)
    try {
      const created = await createCollection({ name })
      setText('')
      await toggle(created, true)
    } catch (reason) {
      // Another window, or another computer, was quicker.
      const existing = collectionNameTaken(reason)
      if (existing) {
        setText('')
        const known = collections.find(({ id }) => id === existing.id)
        if (!chosenIds.includes(existing.id)) await toggle(known ?? { ...existing, color: 'cyan' }, true)
      } else setError(joinSentences(t('v2ShellCollectionCreateFailed'), explainError(reason)))
    }
    searchField.current?.focus()
  })

  function onKeyDown(event: KeyboardEvent<HTMLElement>) {
    // Enter and the arrows belong to whoever is composing a character.
    if (isComposing(event.nativeEvent)) return
    const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-picker-entry]')]
    const from = entries.indexOf(event.target as HTMLElement)
    const isInField = event.target === searchField.current
    if (event.key === 'Enter' && isInField) {
      event.preventDefault()
      // The one of that very name, also below others that have the text in theirs. With nothing typed, none is meant.
      const named = findCollectionNamed(shown, name)
      if (name) entries[named ? shown.indexOf(named) : 0]?.click()
    }
    const to = { ArrowDown: from + 1, ArrowUp: from - 1 }[event.key]
    if (to === undefined) return
    event.preventDefault()
    if (to < 0) searchField.current?.focus()
    else entries[to]?.focus()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows move between the field and the list inside it
    <div onKeyDown={onKeyDown} className="flex min-h-0 flex-col gap-1.5">
      <Input
        ref={searchField}
        value={text}
        placeholder={t('v2CollectionsPickerSearch')}
        aria-label={t('v2CollectionsPickerSearch')}
        onChange={({ currentTarget }) => setText(currentTarget.value)}
      />
      <ul aria-label={t('v2CollectionsPickerLabel')} className="not-empty:min-h-8.5 max-h-64 overflow-y-auto">
        {shown.map((collection) => {
          const isOn = chosenIds.includes(collection.id)
          const isPending = pendingIds.has(collection.id)
          return (
            <li key={collection.id}>
              <button
                type="button"
                aria-pressed={isOn}
                aria-busy={isPending || undefined}
                data-picker-entry=""
                onClick={() => void toggle(collection, !isOn)}
                className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover focus-visible:bg-here')}
              >
                <CollectionDot collection={collection} />
                <bdi className="min-w-0 flex-1 truncate">{collection.name}</bdi>
                {isPending ? <Spinner className="size-3.5" /> : isOn && <Check className="size-4 text-acctx" />}
              </button>
            </li>
          )
        })}
        {canCreate && (
          <li>
            <button
              type="button"
              data-picker-entry=""
              aria-busy={isCreating || undefined}
              onClick={() => void create()}
              className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover focus-visible:bg-here')}
            >
              {isCreating ? <Spinner className="size-4" /> : <Plus className="size-4 text-tx2" />}
              <bdi className="truncate">{t('v2CollectionsPickerCreate', { name })}</bdi>
            </button>
          </li>
        )}
      </ul>
      {shown.length === 0 && !canCreate && !isLoading && (
        <p className="px-2.5 pb-1 text-small text-tx2">
          {t(live.length === 0 ? 'v2CollectionsPickerEmpty' : 'v2CollectionsPickerNone')}
        </p>
      )}
      {error && (
        <p role="alert" className="px-2.5 text-bad text-small">
          {error}
        </p>
      )}
    </div>
  )
}

function matches({ name, slug, aliases }: Collection, text: string): boolean {
  const wanted = text.trim().toLocaleLowerCase()
  return [name, slug ?? '', ...(aliases ?? [])].some((known) => known.toLocaleLowerCase().includes(wanted))
}
