import type { LibraryItem } from '@renderer/lib/library-list/items'
import { useCallback, useMemo, useRef, useState } from 'react'
import type { RowSelection } from './rows'

/** The keys from the anchor to `key`, whichever comes first; `key` alone when the anchor is not in the list. */
function rangeKeys(order: readonly string[], anchor: string | null, key: string): string[] {
  const to = order.indexOf(key)
  if (to < 0) return []
  const from = anchor === null ? -1 : order.indexOf(anchor)
  return from < 0 ? [key] : order.slice(Math.min(from, to), Math.max(from, to) + 1)
}

function withKeys(checked: ReadonlySet<string>, keys: readonly string[], isOn: boolean): Set<string> {
  const changed = new Set(checked)
  for (const key of keys) {
    if (isOn) changed.add(key)
    else changed.delete(key)
  }
  return changed
}

/** The ticked rows. One that a filter hides is not ticked: nothing happens to what the person can't see. */
export function useSelection(shown: readonly LibraryItem[]) {
  const [picked, setPicked] = useState<ReadonlySet<string>>(() => new Set())
  const anchor = useRef<string | null>(null)
  const ticked = useMemo(() => (picked.size === 0 ? [] : shown.filter(({ key }) => picked.has(key))), [shown, picked])
  const checked = useMemo(() => new Set(ticked.map(({ key }) => key)), [ticked])

  const onToggle = useCallback<RowSelection['onToggle']>(
    ({ key }, isOn, { range = false } = {}) => {
      const order = range ? shown.map((item) => item.key) : []
      const keys = range ? rangeKeys(order, anchor.current, key) : [key]
      anchor.current = key
      setPicked(withKeys(checked, keys, isOn))
    },
    [shown, checked],
  )
  const toggleAll = useCallback((keys: string[], isOn: boolean) => setPicked(withKeys(checked, keys, isOn)), [checked])
  const untick = useCallback((keys?: readonly string[]) => {
    setPicked((current) => (keys ? withKeys(current, keys, false) : new Set()))
  }, [])
  return useMemo(
    () => ({ checked, ticked, onToggle, toggleAll, untick }),
    [checked, ticked, onToggle, toggleAll, untick],
  )
}
