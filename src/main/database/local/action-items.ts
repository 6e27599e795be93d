/** The action items inside a local recording's enrichment. An item's key is its place in the list as it is shown. */

import type { LocalActionItem } from '@bridge/namespaces/offline/queue'
import type { StagingId } from '@shared/ids'
import { isRecord } from '@shared/json'
import { nameSpeakersInText, type SpeakerNames } from '@shared/speakers/names'
import { nameActionItemOwner, takeSameItems, typedAfter, typedInto } from '@shared/summary/action-items'
import { pickColumns } from '../rows'
import { type Db, execute } from '../statements'
import { getLocalEnrichment } from './enrichment'

/** What a model writes for an owner or a date that nobody named. */
const PLACEHOLDER = /^([-–—]*|none|n\/a|unassigned|not specified|tbd)$/i

interface ActionItemChange {
  stagingId: StagingId
  key: string
  /** As the page read it: a new summary may have put another item in that place since. */
  expectedAction: string
  patch: { done?: boolean; owner?: string; due?: string }
  names?: SpeakerNames
}

/**
 * Fields of the parser beyond ours, such as a priority, stay on the item. With `names`, its owner is called as the speaker is
 * called by now.
 */
export function readLocalActionItems(items: unknown, names?: SpeakerNames): LocalActionItem[] {
  if (!Array.isArray(items)) return []
  return items
    .filter(
      (item): item is Record<string, unknown> & { action: string } => isRecord(item) && typeof item.action === 'string',
    )
    .map((item, place) => ({
      ...item,
      key: `local-${place}`,
      owner:
        names && typeof item.writtenOwner === 'string'
          ? nameActionItemOwner(item.writtenOwner, names)
          : withoutPlaceholder(item.owner),
      due: withoutPlaceholder(item.due),
      done: item.done === true,
    }))
}

/** For the account. A speaker who has no name yet may get one there, and then owns the item. */
export function withSpeakersAsOwners(items: LocalActionItem[]): LocalActionItem[] {
  return items.map(({ writtenOwner, ...item }) => ({ ...item, owner: item.owner || (writtenOwner ?? '') }))
}

export function listLocalActionItems(db: Db, stagingId: StagingId): LocalActionItem[] {
  return readLocalActionItems(getLocalEnrichment(db, stagingId)?.parsedActionItems)
}

/**
 * For a summary that has just been stored: what a person ticked and typed in `earlier` items holds for the same ones, which
 * are taken out of that list.
 */
export function keepItemChanges(db: Db, stagingId: StagingId, earlier: LocalActionItem[]): void {
  if (earlier.length === 0) return
  const written = listLocalActionItems(db, stagingId)
  const sameItems = takeSameItems(written, earlier)
  const items = written.map((item, index) => {
    const same = sameItems[index]
    if (!same) return item
    const typed = typedInto(same)
    const writtenOwner = typed.typed?.includes('owner') ? undefined : item.writtenOwner
    return { ...item, ...typed, writtenOwner, done: item.done || same.done }
  })
  storeItems(db, stagingId, items)
}

export function updateLocalActionItem(
  db: Db,
  { stagingId, key, expectedAction, patch, names }: ActionItemChange,
): { ok: true; item: LocalActionItem } | { ok: false; code: 'NOT_FOUND' | 'ITEMS_CHANGED' } {
  const enrichment = getLocalEnrichment(db, stagingId)
  if (!enrichment) return { ok: false, code: 'NOT_FOUND' }
  const items = readLocalActionItems(enrichment.parsedActionItems, names)
  const item = items.find((each) => each.key === key)
  const asShown = (action: string) => nameSpeakersInText(action, names ?? {}).trim()
  if (!item || asShown(item.action) !== asShown(expectedAction)) return { ok: false, code: 'ITEMS_CHANGED' }
  const typed = typedAfter(item, patch)
  Object.assign(item, pickColumns(patch, ['done', 'owner', 'due']), { typed })
  // An owner whom the person has typed is no speaker's name that may change.
  if (typed?.includes('owner')) item.writtenOwner = undefined
  storeItems(db, stagingId, items)
  return { ok: true, item }
}

function storeItems(db: Db, stagingId: StagingId, items: LocalActionItem[]): void {
  const stored = JSON.stringify(items.map(({ key: _, ...rest }) => rest))
  execute(db, 'UPDATE local_transcript_enrichment SET parsed_action_items = ? WHERE staging_id = ?', stored, stagingId)
}

function withoutPlaceholder(value: unknown): string {
  return typeof value === 'string' && !PLACEHOLDER.test(value.trim()) ? value : ''
}
