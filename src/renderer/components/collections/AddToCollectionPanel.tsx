import { Button } from '@renderer/components/ui/Button'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { type FileableItem, stagingIdOfRow } from '@renderer/lib/collections/memberships'
import { useMixedFiling } from '@renderer/lib/collections/mixed-filing'
import { useCollectionActions, useFilingSuggestions } from '@renderer/lib/collections/queries'
import { useT } from '@renderer/lib/i18n'
import type { CollectionLabel } from '@shared/cloud/collections'
import type { FilingSuggestion } from '@shared/cloud/suggestions'
import { Sparkles } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { CollectionPicker } from './CollectionPicker'
import { collectionFormWords } from './words'

type FiledItem = FileableItem & { collections: CollectionLabel[] }

interface AddToCollectionPanelProps {
  items: readonly FiledItem[]
  /** What opened it, and what it hangs from. */
  anchor: HTMLElement
  /** Where the focus goes when the anchor is gone: in a list, the collection may stand in its place. */
  focusNext?(): void
  onClose(): void
}

/** Files one recording, or a whole selection, and takes it out again. */
export function AddToCollectionPanel({ items, anchor, focusNext, onClose }: AddToCollectionPanelProps) {
  const { t } = useT(collectionFormWords)
  const { addTo, takeOutOf } = useMixedFiling()
  const place = useMemo(() => ({ current: placeOf(anchor) }), [anchor])
  const [chosenIds, setChosenIds] = useState(() => collectionsOfAll(items))
  const markChosen = (id: string, isOn: boolean) =>
    setChosenIds((ids) => [...ids.filter((each) => each !== id), ...(isOn ? [id] : [])])

  /**
   * By collection: what takes out only those that were not in it when the panel opened. The first change decides, since
   * after it the lists are still being read again.
   */
  const undos = useRef(new Map<string, () => Promise<{ error: unknown }>>())

  async function toggle({ id }: CollectionLabel, isOn: boolean) {
    const undo = undos.current.get(id)
    if (!isOn && undo) {
      const { error } = await undo()
      if (error) throw error
    } else {
      const outcome = await (isOn ? addTo : takeOutOf)(id, items)
      // Also when only one half was done.
      if (!undo) undos.current.set(id, isOn ? outcome.undo : () => takeOutOf(id, items))
      if (outcome.error) throw outcome.error
      if (outcome.done === 0) throw new Error('no media id')
    }
    markChosen(id, isOn)
  }

  const [only] = items
  const onlyMediaId = items.length === 1 && only && stagingIdOfRow(only) === null ? only.mediaId : null
  return (
    <Popover open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <PopoverAnchor virtualRef={place} />
      <PopoverContent
        align="start"
        aria-label={t('v2CollectionsPanelLabel')}
        // A click there is answered by what opened it.
        onInteractOutside={(event) => anchor.contains(event.target as Node) && event.preventDefault()}
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          takeLostFocus(anchor.isConnected ? anchor : { focus: () => focusNext?.() })
        }}
        className="flex flex-col gap-2 p-2.5"
      >
        {onlyMediaId !== null && (
          <Suggested mediaId={onlyMediaId} chosenIds={chosenIds} onAdded={(id) => markChosen(id, true)} />
        )}
        <CollectionPicker chosenIds={chosenIds} onToggle={toggle} />
      </PopoverContent>
    </Popover>
  )
}

/** The place of an element, and where it was last once it is gone. */
function placeOf(contextElement: HTMLElement) {
  let last = contextElement.getBoundingClientRect()
  return {
    contextElement,
    getBoundingClientRect() {
      if (contextElement.isConnected) last = contextElement.getBoundingClientRect()
      return last
    },
  }
}

interface SuggestedProps {
  mediaId: string
  chosenIds: readonly string[]
  onAdded(collectionId: string): void
}

/** The collection that the service proposes for the recording, in one tap. */
function Suggested({ mediaId, chosenIds, onAdded }: SuggestedProps) {
  const { t } = useT(collectionFormWords)
  const { acceptSuggestion } = useCollectionActions()
  const [hasFailed, setFailed] = useState(false)
  const suggestion = useFilingSuggestions().data?.find(({ recording }) => recording.mediaId === mediaId)
  const [accept, isBusy] = useBusyAction(async ({ project }: FilingSuggestion) => {
    setFailed(false)
    try {
      await acceptSuggestion(project.id, mediaId)
      onAdded(project.id)
    } catch (error) {
      console.warn('[collections] a suggestion was not accepted:', error)
      setFailed(true)
    }
  })
  if (!suggestion || chosenIds.includes(suggestion.project.id)) return null
  return (
    <>
      <Button variant="ai" loading={isBusy} onClick={() => void accept(suggestion)} className="justify-start">
        <Sparkles className="size-4" />
        <bdi className="truncate">{t('v2CollectionsPanelSuggested', { name: suggestion.project.name })}</bdi>
      </Button>
      {hasFailed && (
        <p role="alert" className="text-bad text-small">
          {t('v2CollectionsPanelSuggestionFailed')}
        </p>
      )}
    </>
  )
}

/** Of several recordings, a collection is ticked only when all are in it. */
function collectionsOfAll(items: readonly FiledItem[]): string[] {
  const [first, ...others] = items
  const isIn = (item: FiledItem, id: string) => item.collections.some((each) => each.id === id)
  return (first?.collections ?? []).map(({ id }) => id).filter((id) => others.every((item) => isIn(item, id)))
}
