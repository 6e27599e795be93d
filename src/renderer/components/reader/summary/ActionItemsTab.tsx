import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useT } from '@renderer/lib/i18n'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import type { ActionItem } from '@shared/cloud/transcripts'
import { useRef } from 'react'
import { ActionItemRow } from './ActionItemRow'
import { useActionItems } from './use-action-items'
import { useSteadyFocus } from './use-steady-focus'
import { summaryWords } from './words'

/** What is still to do, then what is done. */
export function ActionItemsTab({ recording }: { recording: OpenRecording }) {
  const { t } = useT(summaryWords)
  const { actionItems, speakers } = recording.detail
  const actions = useActionItems(recording)
  const lists = useRef<HTMLDivElement>(null)
  const steadyFocus = useSteadyFocus(lists)
  const open = actionItems.filter(({ done }) => !done)
  const done = actionItems.filter((item) => item.done)
  if (actionItems.length === 0) {
    return <EmptyState title={t('v2ReaderNoItems')} description={t('v2ReaderNoItemsBody')} className="mt-[8%]" />
  }

  const list = (title: string, items: ActionItem[]) =>
    items.length > 0 && (
      <section className="flex flex-col gap-4">
        <h2 className="font-strong text-head">{title}</h2>
        <ul className="flex max-w-195 flex-col gap-4">
          {items.map((item) => (
            <ActionItemRow key={item.key} item={item} actions={actions} voices={speakers} />
          ))}
        </ul>
      </section>
    )
  return (
    <div ref={lists} className="flex flex-col gap-8" {...steadyFocus}>
      {list(t('v2ReaderItemsOpen', { count: open.length }), open)}
      {list(t('v2ReaderItemsDone', { count: done.length }), done)}
    </div>
  )
}
