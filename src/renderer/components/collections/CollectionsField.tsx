/*
 * Edits a list of collections that its parent owns. Both ways to change it, the remove button on a
 * chip and the picker in the popover, build a new list and hand it to `onChange`; nothing is kept
 * here, so the chips change when the parent passes the new `value` back.
 */
import { ADD_CHIP_CLASSES, CollectionChip } from '@renderer/components/page/CollectionChip'
import { Popover, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import type { CollectionLabel } from '@shared/cloud/collections'
import { Plus, X } from 'lucide-react'
import { CollectionPicker } from './CollectionPicker'
import { collectionFormWords } from './words'

interface CollectionsFieldProps {
  value: readonly CollectionLabel[]
  /**
   * Gets the complete new list, not the one that was added or removed.
   */
  onChange(collections: CollectionLabel[]): void
}

/** The collections that a recording goes into once it is there. */
export function CollectionsField({ value, onChange }: CollectionsFieldProps) {
  const { t } = useT(collectionFormWords)
  const without = (id: string) => value.filter((each) => each.id !== id)

  // The id is taken out before it is added, so a collection that is switched on twice stands in
  // the list once, at the end. The four fields are copied one by one, which leaves out whatever
  // else the picker's object carries.
  async function toggle({ id, name, slug, color }: CollectionLabel, isOn: boolean) {
    onChange(isOn ? [...without(id), { id, name, slug, color }] : without(id))
  }

  return (
    <div className="flex min-h-9 flex-wrap items-center gap-1.5">
      {value.map((collection) => (
        <button
          key={collection.id}
          type="button"
          aria-label={t('v2CollectionsFieldRemove', { name: collection.name })}
          onClick={() => onChange(without(collection.id))}
          className="group flex items-center gap-1 rounded-chip"
        >
          <CollectionChip collection={collection} />
          <X className="size-3.5 text-tx3 group-hover:text-tx" />
        </button>
      ))}
      <Popover>
        <PopoverTrigger className={ADD_CHIP_CLASSES}>
          <Plus className="size-3.5" />
          {t('v2CollectionsFieldAdd')}
        </PopoverTrigger>
        <PopoverContent align="start" className="p-2.5">
          <CollectionPicker chosenIds={value.map(({ id }) => id)} onToggle={toggle} />
        </PopoverContent>
      </Popover>
    </div>
  )
}
