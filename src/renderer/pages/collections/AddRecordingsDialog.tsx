import { CHIP_CLASSES } from '@renderer/components/page/CollectionChip'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '@renderer/components/ui/Dialog'
import { Input } from '@renderer/components/ui/Input'
import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { canFileRecording } from '@renderer/lib/collections/memberships'
import { useMixedFiling } from '@renderer/lib/collections/mixed-filing'
import { useT } from '@renderer/lib/i18n'
import { formatWhen } from '@renderer/lib/library-list/days'
import { dateOf, type LibraryItem } from '@renderer/lib/library-list/items'
import { DEFAULT_LIBRARY_STATE, filterLibraryItems } from '@renderer/lib/library-list/state'
import type { Collection } from '@shared/cloud/collections'
import { useDeferredValue, useId, useMemo, useState } from 'react'
import { collectionsWords } from './words'

const MOST_ROWS = 200

interface AddRecordingsDialogProps {
  open: boolean
  onOpenChange(isOpen: boolean): void
  collection: Collection
  /** Everything in the library. */
  items: readonly LibraryItem[]
  /** The rows that are in the collection already. */
  memberKeys: ReadonlySet<string>
  onAdded(count: number): void
}

export function AddRecordingsDialog({ open, onOpenChange, ...props }: AddRecordingsDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="max-w-140 overflow-hidden">
        <AddRecordings {...props} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

type AddRecordingsProps = Omit<AddRecordingsDialogProps, 'open' | 'onOpenChange'> & { onClose(): void }

function AddRecordings({ collection, items, memberKeys, onAdded, onClose }: AddRecordingsProps) {
  const { t, locale } = useT(collectionsWords)
  const { addTo } = useMixedFiling()
  const listId = useId()
  const [text, setText] = useState('')
  const [ticked, setTicked] = useState<ReadonlyMap<string, LibraryItem>>(new Map())
  const [hasFailed, setFailed] = useState(false)
  const filter = useDeferredValue(text)
  const candidates = useMemo(
    () => items.filter((item) => !memberKeys.has(item.key) && canFileRecording(item)),
    [items, memberKeys],
  )
  const found = useMemo(
    () => filterLibraryItems(candidates, { ...DEFAULT_LIBRARY_STATE, q: filter }),
    [candidates, filter],
  )
  const shown = found.slice(0, MOST_ROWS)

  function tick(item: LibraryItem, isOn: boolean) {
    const changed = new Map(ticked)
    if (isOn) changed.set(item.key, item)
    else changed.delete(item.key)
    setTicked(changed)
  }

  const [add, isAdding] = useBusyAction(async () => {
    setFailed(false)
    const { done, failed } = await addTo(collection.id, [...ticked.values()])
    if (done > 0) onAdded(done)
    if (failed.length === 0) return onClose()
    setTicked(new Map(failed.map((item) => [item.key, item])))
    setFailed(true)
  })

  return (
    <>
      <DialogHeader>
        <DialogTitle>{t('v2CollectionsAddTitle', { name: collection.name })}</DialogTitle>
      </DialogHeader>
      <Input
        type="search"
        value={text}
        placeholder={t('v2CollectionsAddFilter')}
        aria-label={t('v2CollectionsAddFilter')}
        onChange={({ currentTarget }) => setText(currentTarget.value)}
      />
      <ul className="-mx-2 h-90 min-h-0 overflow-y-auto">
        {shown.map((item) => (
          <li key={item.key}>
            <label
              htmlFor={`${listId}${item.key}`}
              className="flex min-h-10 items-center gap-3 rounded-row px-2 py-1.5 hover:bg-hover"
            >
              <Checkbox
                id={`${listId}${item.key}`}
                checked={ticked.has(item.key)}
                onCheckedChange={(isOn) => tick(item, isOn === true)}
              />
              <bdi className="min-w-0 flex-1 truncate">{item.name}</bdi>
              {item.kept === 'computer' && (
                <span className={`${CHIP_CLASSES} text-tx2 inset-ring inset-ring-line2`}>
                  {t('v2LibraryKeptComputer')}
                </span>
              )}
              <span className="shrink-0 text-small text-tx2 tabular-nums">
                {formatWhen(dateOf(item), new Date(), locale)}
              </span>
            </label>
          </li>
        ))}
        {shown.length === 0 && <li className="p-2 text-tx2">{t('v2CollectionsAddNone')}</li>}
        {found.length > MOST_ROWS && (
          <li className="p-2 text-small text-tx3">{t('v2CollectionsAddMost', { most: MOST_ROWS })}</li>
        )}
      </ul>
      {hasFailed && (
        <p role="alert" className="text-bad text-small">
          {t('v2CollectionsAddFailed')}
        </p>
      )}
      <DialogFooter>
        <Button variant="main" disabled={ticked.size === 0} loading={isAdding} onClick={() => void add()}>
          {ticked.size > 0 ? t('v2CollectionsAddButton', { count: ticked.size }) : t('v2CollectionsAdd')}
        </Button>
      </DialogFooter>
    </>
  )
}
