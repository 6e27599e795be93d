/** What stands in the tabs of a collection beside its recordings. */

import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { HOME_ACTION_ITEMS_KEY } from '@renderer/lib/calendar/home-data'
import { refreshCollections, useCollectionActions } from '@renderer/lib/collections/queries'
import { COLLECTIONS_OVERVIEW_QUERY_KEY } from '@renderer/lib/collections/query-keys'
import { parseDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import { dueText } from '@renderer/lib/library/due-text'
import { formatWhen } from '@renderer/lib/library-list/days'
import { recordingsHref } from '@renderer/lib/library-list/state'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { queryKeys } from '@renderer/lib/query-keys'
import { shownName } from '@renderer/lib/reader/display-name'
import { tellIfReplaced } from '@renderer/lib/reader/item-lists'
import { dismissSuggestion, undoInboxDismissal } from '@renderer/lib/suggestions/requests'
import { setActionItemDone } from '@renderer/lib/transcript/action-item-requests'
import { useKeptPlaces } from '@renderer/lib/use-kept-places'
import {
  type Collection,
  type CollectionActionItem,
  type CollectionOverview,
  type CollectionPageReply,
  MOST_ACTION_ITEMS,
} from '@shared/cloud/collections'
import type { FilingSuggestion } from '@shared/cloud/suggestions'
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { Link } from 'react-router'
import { initials } from './model'
import { collectionsWords } from './words'

/** A change that failed leaves the item as it was. */
interface ItemState {
  /**
   * The tick as it is drawn. While a request runs it still holds the old value, and it changes
   * only once the request has gone through.
   */
  isDone: boolean
  /**
   * Set from the sending of a tick until its answer. It disables the checkbox and makes further
   * ticks of this item do nothing.
   */
  isBusy?: boolean
  /**
   * Every other state that a tick writes leaves this out, so the alert goes away as soon as the
   * next attempt starts.
   */
  hasFailed?: boolean
}

/** "4", and "200+" when there are more than are listed. */
export function openItemsLabel(overview: CollectionOverview): string {
  return isCut(overview) ? `${MOST_ACTION_ITEMS}+` : String(overview.actionItems.length)
}

function isCut({ actionItems, actionItemsTotal }: CollectionOverview): boolean {
  // Equal counts mean the list is complete: 4 listed of 4 gives false, 200 listed of 201 gives
  // true.
  return actionItemsTotal > actionItems.length
}

/**
 * Lays the ticks made here over the items of the overview. An item without an entry in the map
 * counts as open, and an entry lasts as long as the panel is mounted, unless a failed tick removes
 * it.
 */
export function ActionItemsPanel({ overview }: { overview: CollectionOverview }) {
  const { t, locale } = useT(collectionsWords)
  const queries = useQueryClient()
  const [states, setStates] = useState<ReadonlyMap<string, ItemState>>(new Map())
  // The recording's id comes first, so that the same key or text in two recordings gives two ids.
  // An item without a key goes by its text, which is enough for finding its row, though it cannot
  // be ticked.
  const idOf = ({ recording, key, action }: CollectionActionItem) => `${recording.id} ${key || action}`
  // A done item leaves the list with the next read, and stays here for Undo.
  const shown = useKeptPlaces(overview.actionItems, idOf, (id) => states.has(id))

  // Serves the checkbox and the Undo button alike, where isDone is the value wanted, not the
  // present one. Errors end in here as a state of the item, so callers need not wait for it or
  // catch anything.
  async function tick(item: CollectionActionItem, isDone: boolean) {
    const id = idOf(item)
    // Copies the newest map instead of the one from this render, so two items that are saved at
    // the same time keep each other's results. It has to be a new map, because React would not
    // draw again for the same one.
    const set = (state: ItemState) => setStates((current) => new Map(current).set(id, state))
    // The request names the item by its key, so without one there is nothing to send. The busy
    // check is per item: others can be ticked meanwhile.
    if (!item.key || states.get(id)?.isBusy) return
    // Keeps showing the old value during the request. Ticking an open item calls this with isDone
    // true, so the entry becomes false and busy, and the line is struck through only after the
    // reply.
    set({ isDone: !isDone, isBusy: true })
    try {
      await setActionItemDone(item.recording.id, item.key, { done: isDone })
      // A state with neither isBusy nor hasFailed clears both. After an Undo the entry stays with
      // isDone false, which still holds the item in its place.
      set({ isDone })
      // These come after the write, so that the new reads can already see it, and nothing waits
      // for them. When the item is missing from the next overview, its entry in the map is what
      // keeps the row.
      void queries.invalidateQueries({ queryKey: COLLECTIONS_OVERVIEW_QUERY_KEY })
      void queries.invalidateQueries({ queryKey: queryKeys.transcript(item.recording.id) })
      void queries.invalidateQueries({ queryKey: HOME_ACTION_ITEMS_KEY })
    } catch (error) {
      console.warn('[collection] action item tick failed', error)
      // If this returns true, the entry is dropped instead of marked as failed: the row falls back
      // to open and is no longer held in the list. The filter leaves the entries of other items
      // alone.
      if (tellIfReplaced(queries, error)) setStates((current) => new Map([...current].filter(([key]) => key !== id)))
      else set({ isDone: !isDone, hasFailed: true })
    }
  }

  // Tests the shown items, not those of the overview. After the last open item is ticked, its row
  // with Undo stays instead of giving way to the empty state.
  if (shown.length === 0) return <EmptyState title={t('v2CollectionsActionsNone')} />
  // Both counts come from the overview, because the shown list can also hold done items that are
  // no longer part of it.
  const [count, total] = [overview.actionItems.length, overview.actionItemsTotal]
  return (
    <>
      <ul className="flex flex-col gap-0.5">
        {shown.map((item) => {
          const { isDone, isBusy, hasFailed } = states.get(idOf(item)) ?? { isDone: false }
          return (
            <li key={idOf(item)} className="-mx-2 flex gap-3 rounded-row p-2 hover:bg-hover">
              <Checkbox
                checked={isDone}
                disabled={!item.key || isBusy}
                aria-label={t('v2CollectionsMarkDone', { item: item.action })}
                onCheckedChange={(isOn) => void tick(item, isOn === true)}
                className="mt-0.5"
              />
              <div className="min-w-0 flex-1">
                <p className={cn('wrap-anywhere', isDone && 'text-tx3 line-through')}>{item.action}</p>
                <p className="flex flex-wrap gap-x-1.5 text-small text-tx2">
                  {[item.owner, dueText(item.due, item.recording.createdAt)].filter(Boolean).map((fact) => (
                    <span key={fact}>
                      <bdi>{fact}</bdi> ·
                    </span>
                  ))}
                  <Link to={`${recordingHref(item.recording.id)}?tab=actions`} className="truncate hover:underline">
                    {shownName(item.recording.fileName)}
                  </Link>
                  <span>{formatWhen(parseDate(item.recording.createdAt), new Date(), locale)}</span>
                </p>
                {hasFailed && (
                  <p role="alert" className="text-bad text-small">
                    {t('v2CollectionsActionFailed')}
                  </p>
                )}
              </div>
              {isDone && (
                <Button size="sm" variant="ghost" loading={isBusy} onClick={() => void tick(item, false)}>
                  {t('v2CollectionsUndo')}
                </Button>
              )}
            </li>
          )
        })}
      </ul>
      {isCut(overview) && (
        <p className="pt-3 text-small text-tx2">
          {total > MOST_ACTION_ITEMS
            ? t('v2CollectionsActionsCutOf', { shown: count, total })
            : t('v2CollectionsActionsCut', { shown: count })}
        </p>
      )}
    </>
  )
}

/**
 * What became of one suggestion in this panel. Without an outcome the question is still open, and
 * the row offers both answers.
 */
interface Answer {
  /**
   * Stays set while an undo runs and after one that failed, so the row keeps its Undo button for
   * another try.
   */
  outcome?: 'accepted' | 'refused'
  hasFailed?: boolean
}

/**
 * The answers, the kept places and the busy mark all go by this one id, so it must stay the same
 * for all three.
 */
const mediaIdOf = ({ recording }: FilingSuggestion) => recording.mediaId

interface SuggestionsPanelProps {
  collection: Collection
  suggestions: readonly FilingSuggestion[]
}

/** Recordings that may belong here. One answer at a time; each can be taken back. */
export function SuggestionsPanel({ collection, suggestions }: SuggestionsPanelProps) {
  const { t, locale } = useT(collectionsWords)
  const { acceptSuggestion, removeRecordings } = useCollectionActions()
  // The first answer makes an entry and nothing removes it. Even an undone answer stays as an
  // empty object, so the row does not jump or vanish after the next read.
  const [answers, setAnswers] = useState<ReadonlyMap<string, Answer>>(new Map())
  // One value for the whole panel, not one for each row. The kind is kept along with the id so
  // that only the pressed button shows a spinner.
  const [busy, setBusy] = useState<{ mediaId: string; kind: string } | null>(null)
  const shown = useKeptPlaces(suggestions, mediaIdOf, (mediaId) => answers.has(mediaId))

  // Takes all three buttons through the same steps: lock the panel, clear an old failure, send the
  // request, store the new outcome or restore the former one, unlock.
  async function answer(suggestion: FilingSuggestion, kind: 'accept' | 'refuse' | 'undo') {
    const { mediaId } = suggestion.recording
    if (busy) return
    // Read before anything is written, as it decides which request an undo has to send and what to
    // go back to on failure.
    const outcome = answers.get(mediaId)?.outcome
    const set = (next: Answer) => setAnswers((all) => new Map(all).set(mediaId, next))
    setBusy({ mediaId, kind })
    // Leaves out hasFailed, so an old alert disappears when a new attempt starts, while the
    // outcome and its buttons stay until the reply. It also makes the entry that holds the row in
    // place during the request.
    set({ outcome })
    try {
      // At most one of these four runs. An undo is the reverse of the stored outcome: an accepted
      // recording is removed from the collection again, and a refused suggestion has its dismissal
      // withdrawn.
      if (kind === 'accept') await acceptSuggestion(collection.id, mediaId)
      // Refusing and its undo go by the key of the suggestion, whereas adding and removing go by
      // the media id.
      if (kind === 'refuse') await dismissSuggestion('filing', suggestion.key)
      if (kind === 'undo' && outcome === 'accepted') await removeRecordings(collection.id, [mediaId], { isUndo: true })
      if (kind === 'undo' && outcome === 'refused') await undoInboxDismissal('filing', suggestion.key)
      // Refusing stores the outcome "refused", and undoing that stores an empty answer, which
      // brings the two first buttons back.
      set(kind === 'undo' ? {} : { outcome: kind === 'accept' ? 'accepted' : 'refused' })
      refreshCollections()
    } catch (error) {
      console.warn('[collection] suggestion answer failed', error)
      // Goes back to the outcome from before the attempt. A failed accept shows Add again, and a
      // failed undo of an accepted one still shows Undo, each with the alert.
      set({ outcome, hasFailed: true })
    }
    // Reached after success and failure alike, since the catch does not throw again. Without it
    // the busy check above would ignore every later click in the panel.
    setBusy(null)
  }

  if (shown.length === 0) return <EmptyState title={t('v2CollectionsSuggestionsNone')} />
  return (
    <ul className="flex flex-col gap-0.5">
      {shown.map((suggestion) => {
        const { recording, evidence } = suggestion
        const { outcome, hasFailed } = answers.get(recording.mediaId) ?? {}
        const isBusy = (kind: string) => busy?.mediaId === recording.mediaId && busy.kind === kind
        // Without evidence the list is empty and formats to an empty string, which the reason
        // below relies on. In English, Ann, Ben and Cy become "Ann, Ben, and Cy".
        const people = new Intl.ListFormat(locale, { type: 'conjunction' }).format(evidence?.people ?? [])
        // A title counts before people. With neither, the reason is an empty string and the line
        // under the name has no text.
        const reason = evidence?.title
          ? t('v2CollectionsSuggestionTitle', { title: evidence.title })
          : people && t('v2CollectionsSuggestionPeople', { people })
        // The line under the name gives the reason while the question is open, and the result once
        // it is answered.
        const status = {
          accepted: t('v2LibrarySuggestionAddedTo', { collection: collection.name }),
          refused: t('v2CollectionsSuggestionRefused'),
          open: reason,
        }[outcome ?? 'open']
        return (
          <li
            key={recording.mediaId}
            className="-mx-3 flex min-h-14.5 flex-wrap items-center gap-2 rounded-row px-3 py-2 hover:bg-hover"
          >
            <span className="min-w-40 flex-1">
              <Link to={recordingHref(recording.id)} className="flex font-label">
                <bdi className="truncate">{shownName(recording.fileName)}</bdi>
              </Link>
              <span role={outcome && 'status'} className="text-small text-tx2">
                {status}
              </span>
              {hasFailed && (
                <span role="alert" className="block text-bad text-small">
                  {t('v2CollectionsSuggestionFailed')}
                </span>
              )}
            </span>
            {outcome ? (
              <Button
                size="sm"
                variant="ghost"
                loading={isBusy('undo')}
                onClick={() => void answer(suggestion, 'undo')}
              >
                {t('v2CollectionsUndo')}
              </Button>
            ) : (
              <>
                <Button
                  size="sm"
                  variant="ghost"
                  loading={isBusy('refuse')}
                  onClick={() => void answer(suggestion, 'refuse')}
                >
                  {t('v2CollectionsSuggestionNo')}
                </Button>
                <Button size="sm" loading={isBusy('accept')} onClick={() => void answer(suggestion, 'accept')}>
                  {t('v2CollectionsSuggestionAdd')}
                </Button>
              </>
            )}
          </li>
        )
      })}
    </ul>
  )
}

/** Each leads to the recordings with them. */
export function PeoplePanel({ people }: { people: CollectionPageReply['people'] }) {
  // The name is the key of a row, so it has to be unique in the list. Other names go into the link
  // together with it, and a person without any counts as having an empty list.
  const { t } = useT(collectionsWords)
  if (people.length === 0) return <EmptyState title={t('v2CollectionsWhoNone')} />
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,220px),1fr))] gap-1">
      {people.map(({ name, recordingCount, otherNames = [] }) => (
        <li key={name}>
          <Link
            to={recordingsHref(name, otherNames)}
            className="flex items-center gap-3 rounded-row p-2 hover:bg-hover"
          >
            <PhotoAvatar fallback={initials(name)} className="size-9" />
            <span className="min-w-0">
              <bdi className="block truncate font-label">{name}</bdi>
              <span className="text-small text-tx2">{t('v2CollectionsMet', { count: recordingCount })}</span>
            </span>
          </Link>
        </li>
      ))}
    </ul>
  )
}
