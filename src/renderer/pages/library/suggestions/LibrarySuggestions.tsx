import { SkeletonRows } from '@renderer/components/library/DayHeading'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { useFilingSuggestions } from '@renderer/lib/collections/queries'
import { explainError } from '@renderer/lib/errors'
import { commonWords, useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { hasNoInbox, useSuggestionsInbox } from '@renderer/lib/suggestions/queries'
import { useCallback, useMemo, useRef, useState } from 'react'
import { InboxSections, inboxSectionDomId, inboxToggleDomId, useDescribeError } from './inbox'
import { NewCollectionsSection } from './NewCollectionsSection'
import { PeopleSection } from './PeopleSection'
import { SuggestionPreview, useSuggestionSelection } from './SuggestionPreview'
import {
  CollectionsSection,
  DictionarySection,
  MergesSection,
  RulesSection,
  SpeakersSection,
  TitlesSection,
} from './sections'
import { inboxWords } from './words'

/** From this width of the inbox on, the recording of a suggestion stands beside it. */
const PREVIEW_FROM = 1060

const SECTION_ORDER = [
  'collections',
  'speakers',
  'titles',
  'people',
  'new-collections',
  'dictionary',
  'merges',
  'rules',
]

const NONE: never[] = []

/** Everything that could be tidied. Nothing changes until the person says so. */
export function LibrarySuggestions() {
  const { t } = useT(inboxWords)
  const common = useT(commonWords)
  const inbox = useSuggestionsInbox()
  const filing = useFilingSuggestions()
  const { refetch } = inbox
  const describeError = useDescribeError(useCallback(() => void refetch(), [refetch]))
  const { width, ref } = useOwnWidth()
  const hasPane = width >= PREVIEW_FROM
  const list = useRef<HTMLDivElement>(null)
  const selection = useSuggestionSelection(list, hasPane)
  const { sections, shown, jumpTo } = useSections()

  const isLoading = inbox.isPending || filing.isPending
  const failure = (hasNoInbox(inbox.error) ? null : inbox.error) ?? filing.error
  const tryAgain = () => void Promise.all([inbox.refetch(), filing.refetch()])
  const { speakers, titles, newCollections, dictionary, merges, rules } = inbox.data ?? {}

  return (
    <PageTemplate fillsHeight title={t(PLACES.suggestions.label)} subtitle={t('v2InboxSubtitle')}>
      <div ref={ref} className="flex min-h-0 flex-1 gap-6">
        <div ref={list} className="-mx-3 flex min-h-0 min-w-0 flex-1 flex-col overflow-y-auto px-3 pb-10">
          {failure && (
            <NotificationBanner
              intent="error"
              title={t('v2InboxLoadFailed')}
              body={explainError(failure)}
              action={{ label: common.t('tryAgain'), onClick: tryAgain }}
              className="mb-3"
            />
          )}
          <div className="flex flex-wrap gap-1.5 empty:hidden">
            {shown.map(({ id, title, count }) => (
              <button
                key={id}
                type="button"
                onClick={() => jumpTo(id)}
                className="rounded-chip bg-muted px-2.5 py-1 text-small text-tx2 hover:text-tx"
              >
                {title} {count > 0 && <span className="font-strong text-aitx tabular-nums">{count}</span>}
              </button>
            ))}
          </div>
          <InboxSections value={sections}>
            <CollectionsSection cards={filing.data ?? NONE} describeError={describeError} />
            <SpeakersSection cards={speakers ?? NONE} describeError={describeError} />
            <TitlesSection cards={titles ?? NONE} describeError={describeError} />
            <PeopleSection describeError={describeError} />
            <NewCollectionsSection cards={newCollections ?? NONE} describeError={describeError} />
            <DictionarySection cards={dictionary ?? NONE} describeError={describeError} />
            <MergesSection cards={merges ?? NONE} describeError={describeError} />
            <RulesSection cards={rules ?? NONE} describeError={describeError} />
          </InboxSections>
          {shown.length === 0 && isLoading && <SkeletonRows />}
          {shown.length === 0 && !isLoading && !failure && (
            <EmptyState title={t('v2InboxEmpty')} description={t('v2InboxEmptyBody')} className="my-auto" />
          )}
        </div>
        {hasPane && (shown.length > 0 || isLoading) && <SuggestionPreview selection={selection} />}
      </div>
    </PageTemplate>
  )
}

function useSections() {
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set())
  const [reported, setReported] = useState<ReadonlyMap<string, { title: string; count: number }>>(new Map())
  const toggle = useCallback(
    (id: string) =>
      setCollapsed((ids) => (ids.has(id) ? new Set([...ids].filter((each) => each !== id)) : new Set(ids).add(id))),
    [],
  )
  const report = useCallback(
    (id: string, section: { title: string; count: number } | null) =>
      setReported((all) => new Map([...all].filter(([each]) => each !== id).concat(section ? [[id, section]] : []))),
    [],
  )
  const sections = useMemo(() => ({ collapsed, toggle, report }), [collapsed, toggle, report])
  const shown = SECTION_ORDER.flatMap((id) => {
    const section = reported.get(id)
    return section ? [{ id, ...section }] : []
  })

  function jumpTo(id: string) {
    if (collapsed.has(id)) toggle(id)
    requestAnimationFrame(() => {
      document.getElementById(inboxSectionDomId(id))?.scrollIntoView({ behavior: 'smooth', block: 'start' })
      document.getElementById(inboxToggleDomId(id))?.focus({ preventScroll: true })
    })
  }
  return { sections, shown, jumpTo }
}
