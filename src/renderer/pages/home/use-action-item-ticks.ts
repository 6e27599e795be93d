import { HOME_ACTION_ITEMS_KEY } from '@renderer/lib/calendar/home-data'
import { COLLECTIONS_OVERVIEW_QUERY_KEY } from '@renderer/lib/collections/query-keys'
import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { queryKeys } from '@renderer/lib/query-keys'
import { tellIfReplaced } from '@renderer/lib/reader/item-lists'
import { setActionItemDone } from '@renderer/lib/transcript/action-item-requests'
import type { OpenActionItem } from '@shared/cloud/calendar'
import { SECOND } from '@shared/time/durations'
import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { homeWords } from './words'

type Item = Pick<OpenActionItem, 'transcriptId' | 'key'>

export const keyOf = ({ transcriptId, key }: Item) => `${transcriptId}:${key}`

/** What was ticked off while the board is shown. It stays on the board, ticked, until the next visit. */
export function useActionItemTicks() {
  const { t } = useT(homeWords)
  const queries = useQueryClient()
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set())
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set())
  const saving = useRef(new Set<string>())

  const show = (key: string, done: boolean) =>
    setTicked((shown) => new Set(done ? [...shown, key] : [...shown].filter((each) => each !== key)))

  async function save(item: Item, done: boolean): Promise<void> {
    const key = keyOf(item)
    if (saving.current.has(key)) return
    saving.current.add(key)
    setBusy(new Set(saving.current))
    show(key, done)
    try {
      await setActionItemDone(item.transcriptId, item.key, { done })
      void queries.invalidateQueries({ queryKey: queryKeys.transcript(item.transcriptId) })
      void queries.invalidateQueries({ queryKey: HOME_ACTION_ITEMS_KEY, refetchType: 'none' })
      void queries.invalidateQueries({ queryKey: COLLECTIONS_OVERVIEW_QUERY_KEY, refetchType: 'none' })
      if (done) {
        const undo = { label: t('v2HomeUndo'), onClick: () => void save(item, false) }
        notify('success', t('v2HomeActionDone'), { duration: 4 * SECOND, action: undo })
      }
    } catch (error) {
      console.warn('[Home] action item not saved:', error)
      show(key, !done)
      if (!tellIfReplaced(queries, error)) notify('error', t('v2HomeActionSaveFailed'))
    } finally {
      saving.current.delete(key)
      setBusy(new Set(saving.current))
    }
  }

  return { ticked, busy, toggle: (item: Item) => void save(item, !ticked.has(keyOf(item))) }
}

export type ActionItemTicks = ReturnType<typeof useActionItemTicks>
