import { cn } from '@renderer/components/ui/cn'
import type { FlowItem } from '@renderer/lib/calendar/grid'
import { type CollectionSwatch, collectionSwatch, TINT_CLASS } from '@renderer/lib/collections/colors'
import { shownName } from '@renderer/lib/reader/display-name'
import type { CollectionLabel } from '@shared/cloud/collections'
import type { CSSProperties, ReactNode } from 'react'
import { useCalendarFormat } from './format'
import { type ItemHandlers, itemActions } from './items'

export interface ItemContext extends ItemHandlers {
  pickedKey: string | null
  now: number
  /** By the item's key. */
  collections: ReadonlyMap<string, CollectionLabel | null>
}

interface BlockProps {
  item: FlowItem
  context: ItemContext
  /** In place of the title alone. */
  children?: ReactNode
  className?: string
  style?: CSSProperties
}

/** Filled is recorded, white with an edge is to come, and grey words have passed without a recording. */
export function ItemButton({ item, context, children, className, style }: BlockProps) {
  const { t, time } = useCalendarFormat()
  const title = useItemTitle()(item)
  const isPicked = item.key === context.pickedKey
  const isOver = !item.recording && item.end.getTime() <= context.now
  const when = item.allDay ? t('calendarAllDay') : time(item.start)
  return (
    <button
      type="button"
      aria-pressed={isPicked}
      aria-label={[title, when, item.recording && t('calendarRecorded')].filter(Boolean).join(', ')}
      title={`${title}, ${when}`}
      data-calendar-item={item.kind}
      style={style}
      className={cn(
        blockClasses(item, context),
        isOver && 'text-tx2',
        isPicked && 'inset-ring-2 inset-ring-acctx',
        className,
      )}
      {...itemActions(item, isPicked, context)}
    >
      {children ?? <bdi className="line-clamp-(--title-lines) max-w-full">{title}</bdi>}
    </button>
  )
}

export function blockClasses(item: FlowItem, { collections }: Pick<ItemContext, 'collections'>): string {
  const collection = collections.get(item.key)
  const swatch = collection && collectionSwatch(collection)
  return cn(
    'relative flex min-w-0 flex-col items-start overflow-hidden rounded-chip py-0.5 ps-2 pe-1 text-start font-label text-note leading-tight transition',
    'before:absolute before:inset-y-0.75 before:start-0.75 before:w-0.75 before:rounded-[2px]',
    // The line of the present would strike the words out, so they cover it. The hover covers them in turn.
    '*:relative *:z-1 *:bg-inherit after:absolute after:inset-0 after:z-1 hover:after:bg-hover',
    item.recording ? (swatch ? TINT_CLASS[swatch] : 'bg-muted') : 'bg-card inset-ring inset-ring-line2',
    swatch ? BAR_CLASS[swatch] : 'before:bg-line2',
  )
}

const BAR_CLASS: Record<CollectionSwatch, string> = {
  blue: 'before:bg-c-blue',
  amber: 'before:bg-c-amber',
  rose: 'before:bg-c-rose',
  lime: 'before:bg-c-lime',
  emerald: 'before:bg-c-emerald',
  slate: 'before:bg-c-slate',
}

export function useItemTitle(): (item: FlowItem) => string {
  const { t } = useCalendarFormat()
  return ({ meeting, recording }) =>
    (meeting?.title ?? (recording && shownName(recording.title)))?.trim() ||
    t(meeting ? 'calendarUntitled' : 'calendarUntitledRecording')
}

/** A part of a panel. */
export function Part({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h3 className="mb-2 font-strong">{title}</h3>
      {children}
    </section>
  )
}
