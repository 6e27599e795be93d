/*
 * Sums up the background work in one button and lists it in a panel that opens above. The items
 * from `useActivityItems` feed all of it: the text shared by the button and the panel's heading,
 * the icon before that text, the bar or chevron after it, and one `ActivityRow` for each item. The
 * open state is held here and not left to the popover, so that a row which leads elsewhere can
 * close the panel through `onLeave`.
 */
import { IconButton } from '@renderer/components/ui/IconButton'
import { focusPanel, Popover, PopoverClose, PopoverContent, PopoverTrigger } from '@renderer/components/ui/Popover'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { Spinner } from '@renderer/components/ui/Spinner'
import { type ActivityItem, summaryLabel } from '@renderer/lib/activity/items'
import { useActivityItems } from '@renderer/lib/activity/use-activity-items'
import { commonWords, useT } from '@renderer/lib/i18n'
import { Activity, ChevronUp, Clock, Minus, TriangleAlert } from 'lucide-react'
import { useCallback, useState } from 'react'
import { ActivityRow } from './ActivityRow'
import { activityCenterWords } from './words'

/** One line at the sidebar's foot that sums up the work in the background, and the list that opens from it. */
export function ActivityCenter() {
  const { t } = useT(activityCenterWords)
  const common = useT(commonWords)
  const { items } = useActivityItems()
  const [isOpen, setIsOpen] = useState(false)
  // Must stay the same function between renders: the memo of `ActivityRow` compares `onLeave` by
  // identity, and a new one would redraw all rows on every beat.
  const close = useCallback(() => setIsOpen(false), [])
  // The button's accessible name puts the fixed name before this text, but uses the text alone
  // when the list is empty or when the two are equal, which would say the same thing twice.
  const summary = summaryLabel(items)

  return (
    <Popover open={isOpen} onOpenChange={setIsOpen}>
      <PopoverTrigger
        data-activity-summary
        aria-label={
          items.length > 0 && summary !== t('activitySummary')
            ? common.t('labelled', { label: t('activitySummary'), value: summary })
            : summary
        }
        className="group/summary -outline-offset-2! flex h-8 shrink-0 items-center gap-2.5 rounded-control px-2.5 text-small text-tx2 transition-colors hover:bg-hover in-data-short:h-7.25 aria-expanded:bg-here"
      >
        <SummaryIcon items={items} />
        <span className="rail:sr-only truncate tabular-nums">{summary}</span>
        <SummaryEnd items={items} />
      </PopoverTrigger>
      <PopoverContent
        side="top"
        align="start"
        aria-label={t('activitySummary')}
        // The tooltip of its first button would take the first Escape.
        onOpenAutoFocus={focusPanel}
        className="flex max-h-[min(var(--radix-popper-available-height),640px)] w-100 flex-col overflow-hidden rounded-card p-0"
      >
        <header className="flex items-center justify-between gap-3 ps-5 pe-3.5 pt-3.5 pb-1">
          <h2 className="font-strong text-head tabular-nums">{summary}</h2>
          <PopoverClose asChild>
            <IconButton size="sm" label={t('activityHide')}>
              <Minus className="size-3.5" />
            </IconButton>
          </PopoverClose>
        </header>
        {items.length === 0 && <p className="px-5 pb-4.5 text-small text-tx2">{t('activityNothing')}</p>}
        <ul className="overflow-y-auto px-2 pb-2 empty:hidden">
          {items.map((item) => (
            <ActivityRow key={item.id} item={item} onLeave={close} />
          ))}
        </ul>
      </PopoverContent>
    </Popover>
  )
}

/**
 * The first match wins: work under way, then a failure, then something waiting. With an upload
 * active and a save failed the spinner shows, and the triangle comes when the upload is done. With
 * a recording active and a save failed the triangle shows at once.
 */
function SummaryIcon({ items }: { items: ActivityItem[] }) {
  const has = (wanted: ActivityItem['status']) => items.some(({ status }) => status === wanted)
  // Nobody waits for a recording, and a spinner would keep the window redrawing for hours.
  if (items.some(({ status, kind }) => status === 'active' && kind !== 'recording'))
    return <Spinner className="text-tx3" />
  if (has('failed')) return <TriangleAlert className="text-bad" />
  return has('waiting') ? <Clock className="text-tx3" /> : <Activity className="text-tx3" />
}

/**
 * The bar stands for a single job, so it needs exactly one active item, and one that reports
 * progress. One active at 40 with two waiting gives a bar; two active give the chevron, since no
 * one value would be true of both.
 */
function SummaryEnd({ items }: { items: ActivityItem[] }) {
  const [only, ...others] = items.filter(({ status }) => status === 'active')
  // Compared with `undefined`, so that a job at 0 has its bar as well.
  if (only?.progress !== undefined && others.length === 0) {
    // Hidden from assistive technology. The bar in the item's own row is the one that carries a
    // name.
    return (
      <ProgressBar
        aria-hidden
        role="presentation"
        value={only.progress}
        className="ms-auto rail:hidden w-11 shrink-0"
      />
    )
  }
  // With an empty list this is `false`, which React draws as nothing.
  return (
    items.length > 0 && (
      <ChevronUp className="ms-auto rail:hidden size-3.5 transition group-aria-expanded/summary:rotate-180" />
    )
  )
}
