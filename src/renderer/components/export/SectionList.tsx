/*
 * Lists the sections of a recording with a box to include each, and lets them be reordered by
 * dragging a row or by the arrow keys on its grip. Both ways end in putBefore, which gets a new
 * order from moveSection and hands it to the parent. Order and ticks belong to the parent; the
 * state here is just the row being dragged, set at drag start and cleared at drag end.
 */
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { type ExportPreferences, moveSection } from '@renderer/lib/export/preferences'
import { useT } from '@renderer/lib/i18n'
import type { ExportSection } from '@shared/export/options'
import { GripVertical } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { SECTION_CONFIG } from './formats'
import { exportSheetWords } from './words'

interface SectionListProps {
  preferences: ExportPreferences
  /** The sections that the recording has. */
  offered: readonly ExportSection[]
  onChange(change: Partial<ExportPreferences>): void
}

export function SectionList({ preferences: { order, enabled }, offered, onChange }: SectionListProps) {
  const { t } = useT(exportSheetWords)
  const [dragged, setDragged] = useState<ExportSection | null>(null)
  // The rows are a filtered view, but moves are made on the full order, sections without a row
  // included.
  const listed = order.filter((section) => offered.includes(section))

  // dragover fires again and again, also over the dragged row itself, and that must not count as a
  // change.
  const putBefore = (moved: ExportSection, before: ExportSection) => {
    if (moved !== before) onChange({ order: moveSection(order, moved, before) })
  }

  function moveByKey(event: KeyboardEvent, section: ExportSection): void {
    // Neighbours are taken from the visible rows, so a hidden section in between does not swallow
    // a key press. At either end the neighbour is undefined and the key keeps its normal effect.
    const place = listed.indexOf(section)
    const [above, below] = [listed[place - 1], listed[place + 1]]
    // Moving down is done by putting the next row before this one: with A, B, C, ArrowDown on A
    // puts B before A and gives B, A, C.
    if (event.key === 'ArrowUp' && above) putBefore(section, above)
    else if (event.key === 'ArrowDown' && below) putBefore(below, section)
    else return
    event.preventDefault()
  }

  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-label text-small text-tx2">{t('exportInclude')}</h3>
      <ul className="flex flex-col">
        {listed.map((section) => {
          const { icon: Icon, label } = SECTION_CONFIG[section]
          return (
            <li
              key={section}
              draggable
              onDragStart={(event) => {
                event.dataTransfer.effectAllowed = 'move'
                setDragged(section)
              }}
              onDragOver={(event) => {
                // Nothing is set when the drag began outside this list, and then the row must not
                // accept it. For a row of ours, preventDefault is what makes this a place to drop.
                if (!dragged) return
                event.preventDefault()
                // The order changes during the drag, so the drop itself has nothing left to store.
                putBefore(dragged, section)
              }}
              onDrop={(event) => event.preventDefault()}
              onDragEnd={() => setDragged(null)}
              className={cn(
                'flex h-8 items-center gap-1 rounded-control hover:bg-hover',
                dragged === section && 'opacity-50',
              )}
            >
              <button
                type="button"
                aria-label={t('exportMoveSection', { section: t(label) })}
                title={t('exportMoveSectionHint')}
                onKeyDown={(event) => moveByKey(event, section)}
                className="grid size-7 cursor-grab place-items-center rounded-chip text-tx3"
              >
                <GripVertical className="size-3.5" />
              </button>
              {/* biome-ignore lint/a11y/noLabelWithoutControl: the box is inside */}
              <label className="flex h-full flex-1 items-center gap-2.5">
                <Checkbox
                  checked={enabled[section]}
                  onCheckedChange={(isOn) => onChange({ enabled: { ...enabled, [section]: isOn === true } })}
                />
                <Icon aria-hidden className="size-4 text-tx2" />
                {t(label)}
              </label>
            </li>
          )
        })}
      </ul>
    </section>
  )
}
