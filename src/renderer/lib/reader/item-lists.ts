/** Home and the collections list the action items of many recordings. */
import { COLLECTIONS_OVERVIEW_QUERY_KEY } from '@renderer/lib/collections/query-keys'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import { errorCode } from '@shared/errors'
import type { QueryClient } from '@tanstack/react-query'
import { actionItemWords } from './words'

const LISTS = [queryKeys.openActionItems, COLLECTIONS_OVERVIEW_QUERY_KEY]

/** A new summary has put other items in their place, or the recording is gone. */
const ITEMS_REPLACED = ['ACTION_ITEM_NOT_FOUND', 'ACTION_ITEM_CHANGED', 'ITEMS_CHANGED', 'NOT_FOUND']

/** They are read when they are next shown. */
export function markItemListsStale(queries: QueryClient): void {
  for (const queryKey of LISTS) void queries.invalidateQueries({ queryKey, refetchType: 'none' })
}

/** For a change that was not saved. If the item is no longer there, the person is told, and the list on screen read again. */
export function tellIfReplaced(queries: QueryClient, error: unknown): boolean {
  if (!ITEMS_REPLACED.includes(errorCode(error) ?? '')) return false
  notify('error', getT(actionItemWords).t('v2ReaderItemsChanged'))
  for (const queryKey of LISTS) void queries.invalidateQueries({ queryKey })
  return true
}
