import { AddToCollectionPanel } from '@renderer/components/collections/AddToCollectionPanel'
import { startRecordingsDrag } from '@renderer/components/collections/recordings-drag'
import { BannerCard, HelpButton, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { transcriptsHelp } from '@renderer/components/help/sections'
import { SkeletonRows } from '@renderer/components/library/DayHeading'
import { LibraryList, StaleNotice } from '@renderer/components/library/LibraryList'
import type { RowActions } from '@renderer/components/library/rows'
import { useSelection } from '@renderer/components/library/selection'
import { focusActiveRow } from '@renderer/components/library/use-row-list'
import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { useRunningRecording } from '@renderer/components/status/use-running-recording'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { cn } from '@renderer/components/ui/cn'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { useOwnWidth } from '@renderer/components/ui/use-own-width'
import { canFileRecording } from '@renderer/lib/collections/memberships'
import { useCollections } from '@renderer/lib/collections/queries'
import { explainError } from '@renderer/lib/errors'
import { commonWords, type MessageKey, useT } from '@renderer/lib/i18n'
import { useLibraryCounts } from '@renderer/lib/library/counts'
import type { LibraryItem } from '@renderer/lib/library-list/items'
import {
  activeFilterCount,
  DEFAULT_LIBRARY_STATE,
  filterLibraryItems,
  foldAhead,
  headerTotal,
  type LibraryLayout,
  type LibraryState,
  type LibraryViewName,
  readLibraryState,
  useCompanyTranscripts,
  writeLibraryState,
} from '@renderer/lib/library-list/state'
import { type LibraryItems, useLibraryItems } from '@renderer/lib/library-list/use-library-items'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { openRecording } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { useSlideLines } from '@renderer/lib/screen/slides/use-slide-search'
import { keepLast } from '@renderer/lib/session/keep-last'
import { Trash2 } from 'lucide-react'
import { useCallback, useDeferredValue, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { forTrash } from './bulk'
import { LibraryFilters } from './LibraryFilters'
import { LibraryPreview } from './LibraryPreview'
import { LibraryTrash } from './LibraryTrash'
import { LibraryWeek } from './LibraryWeek'
import { SelectionBar, TrashQuestion } from './SelectionBar'
import { LibrarySuggestions } from './suggestions/LibrarySuggestions'
import { useBulkActions, useRetry } from './use-bulk-actions'
import { libraryPageWords } from './words'

type Key = MessageKey<typeof libraryPageWords>

const TITLES: Record<LibraryViewName, Key> = {
  all: PLACES.all.label,
  meetings: PLACES.meetings.label,
  imports: PLACES.imports.label,
  local: PLACES.local.label,
  shared: PLACES.shared.label,
  people: PLACES.people.label,
  suggestions: PLACES.suggestions.label,
  trash: 'v2LibraryTrash',
}

const NO_ITEMS: LibraryItem[] = []

const stateOf = keepLast((query: string) => readLibraryState(new URLSearchParams(query)))
const shownItems = keepLast(filterLibraryItems)

const TYPING_PAUSE_MS = 300

/** From this width of the page on, what is picked stands beside the list. */
const LIBRARY_PREVIEW_FROM = 1600
const WIDTH_STEPS = [LIBRARY_PREVIEW_FROM]

function previewPaneShown(width: number, layout: LibraryLayout, view: LibraryViewName): boolean {
  return width >= LIBRARY_PREVIEW_FROM && layout !== 'week' && view !== 'trash' && view !== 'suggestions'
}

export default function LibraryPage() {
  const [query, setQuery] = useSearchParams()
  const state = stateOf(query.toString())
  // With 10,000 rows, the page may not have followed one change of the address when the next one comes.
  const latest = useRef(query)
  useEffect(() => {
    latest.current = query
  }, [query])
  const change = useCallback(
    (changes: Partial<LibraryState>, options?: { replace: boolean }) => {
      latest.current = writeLibraryState({ ...readLibraryState(latest.current), ...changes }, latest.current)
      setQuery(latest.current, options)
    },
    [setQuery],
  )
  if (state.view === 'trash') return <LibraryTrash />
  if (state.view === 'suggestions') return <LibrarySuggestions />
  return <Library state={state} change={change} />
}

interface LibraryProps {
  state: LibraryState
  change(changes: Partial<LibraryState>, options?: { replace: boolean }): void
}

/** The text as it is typed. The address follows once the person pauses, without the blanks around it. */
function useTypedText(address: string, write: (q: string) => void) {
  const [text, setText] = useState({ typed: address, address, written: address })
  // Back, or a link, has changed the address.
  if (text.address !== address) setText({ ...text, address, typed: address === text.written ? text.typed : address })
  const { typed, written } = text
  const writeSettled = useEffectEvent(() => {
    if (typed.trim() === written) return
    setText((current) => ({ ...current, written: typed.trim() }))
    write(typed)
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each letter starts the wait anew
  useEffect(() => {
    const timer = setTimeout(writeSettled, TYPING_PAUSE_MS)
    return () => clearTimeout(timer)
  }, [typed])
  return [typed, (next: string) => setText((current) => ({ ...current, typed: next }))] as const
}

interface Filing {
  items: LibraryItem[]
  /** The button that was clicked. */
  anchor: HTMLElement
}

/** A second click on the same button closes the panel. */
const toggledAt = (anchor: HTMLElement, items: LibraryItem[]) => (open: Filing | null) =>
  open?.anchor === anchor ? null : { items, anchor }

function Library({ state: address, change }: LibraryProps) {
  const { t } = useT(libraryPageWords)
  const [typed, setTyped] = useTypedText(address.q, (q) => change({ q }, { replace: true }))
  const state = useMemo(() => (address.q === typed ? address : { ...address, q: typed }), [address, typed])
  const library = useLibraryItems()
  const { collections } = useCollections()
  const scope = collections.find(({ id }) => id === state.collectionScope) ?? null
  const company = useCompanyTranscripts(state.company)
  const slideLines = useSlideLines(typed)
  useEffect(() => foldAhead(library.items), [library.items])
  const { width, ref } = useOwnWidth(WIDTH_STEPS)
  const navigate = useNavigate()
  const help = useSectionHelp(transcriptsHelp)
  const [previewedKey, setPreviewedKey] = useState<string | null>(null)

  // A letter in the search field shows before the list has followed.
  const shownState = useDeferredValue(state)
  const shown = useMemo(
    () => shownItems(library.items, shownState, slideLines, company.data),
    [library.items, shownState, slideLines, company.data],
  )
  // A week has nothing to tick.
  const selection = useSelection(state.layout === 'week' ? NO_ITEMS : shown)
  const bulk = useBulkActions(selection.untick)
  const [toTrash, setToTrash] = useState<LibraryItem[] | null>(null)
  const [toFile, setToFile] = useState<Filing | null>(null)
  const [toRetry, setToRetry] = useState<LibraryItem | null>(null)
  const hasPane = previewPaneShown(width, state.layout, state.view)
  const previewed = (previewedKey && shown.find(({ key }) => key === previewedKey)) || null

  const actions = useMemo((): RowActions => {
    const onOpen: RowActions['onOpen'] = ({ transcriptId }, params) =>
      transcriptId && openRecording(navigate, transcriptId, params)
    const preview = { selectedKey: previewed?.key ?? null, onSelect: ({ key }: LibraryItem) => setPreviewedKey(key) }
    const onAddToCollection = (item: LibraryItem, anchor: HTMLElement) => setToFile(toggledAt(anchor, [item]))
    return { onOpen, onRetry: setToRetry, onAddToCollection, preview: hasPane ? preview : undefined }
  }, [navigate, hasPane, previewed])

  const title = scope?.name ?? t(TITLES[state.view])
  const trash = (
    <Button asChild variant="ghost">
      <Link to="/transcripts?in=trash">
        <Trash2 />
        {t('v2LibraryTrash')}
      </Link>
    </Button>
  )
  return (
    <PageTemplate
      fillsHeight
      title={title}
      subtitle={<CountLine state={state} library={library} shown={shown} companyIds={company.data} />}
      actions={
        <>
          {trash}
          <HelpButton onClick={help.open} />
        </>
      }
    >
      {/* As wide as the page: its edges count for the width from which there is a pane. */}
      <div ref={ref} className="-mx-gutter flex min-h-0 flex-1 flex-col px-gutter">
        {library.isStale && <StaleNotice {...library} />}
        <BannerCard {...transcriptsHelp} content={transcriptsHelp.banner} />
        <LibraryFilters state={state} change={change} onText={setTyped} items={library.items} />
        <div className="flex low:min-h-60 min-h-0 flex-1 gap-3">
          <div className={cn('flex min-w-0 flex-1 flex-col', hasPane && 'pe-gutter')}>
            <ListBody
              {...{ title, state, change, library, company, shown, selection, actions }}
              onDelete={(item) => forTrash([item]).take.length > 0 && setToTrash([item])}
            />
          </div>
          {hasPane && <LibraryPreview key={previewed?.key} item={previewed} items={shown} label={title} />}
        </div>
      </div>
      <SelectionBar
        ticked={selection.ticked}
        actions={bulk}
        scope={scope ?? collections.find(({ id }) => id === state.collection) ?? null}
        onAddToCollection={(anchor) => setToFile(toggledAt(anchor, selection.ticked))}
        onTrash={setToTrash}
        onClear={() => selection.untick()}
      />
      {toFile && <AddToCollectionPanel {...toFile} focusNext={focusActiveRow} onClose={() => setToFile(null)} />}
      <TrashQuestion items={toTrash} onConfirm={bulk.trash} onClose={() => setToTrash(null)} />
      <RetryQuestion item={toRetry} onClose={() => setToRetry(null)} />
    </PageTemplate>
  )
}

interface ListBodyProps extends LibraryProps {
  title: string
  library: LibraryItems
  company: ReturnType<typeof useCompanyTranscripts>
  shown: LibraryItem[]
  selection: ReturnType<typeof useSelection>
  actions: RowActions
  onDelete(item: LibraryItem): void
}

function ListBody(props: ListBodyProps) {
  const { title, state, change, library, company, shown, selection, actions, onDelete } = props
  const { t } = useT(libraryPageWords)
  const common = useT(commonWords)
  const running = useRunningRecording()
  const centred = 'my-auto pb-[12%]'
  const failed = library.isError ? library : state.company && company.isLoadingError ? company : null
  if (failed) {
    return (
      <EmptyState
        role="alert"
        title={t('v2LibraryLoadFailed')}
        description={explainError(failed.error)}
        action={<Button onClick={() => void failed.refetch()}>{common.t('tryAgain')}</Button>}
        className={centred}
      />
    )
  }
  const isLoading = !library.loaded || (state.company !== null && company.isPending)
  if (shown.length === 0 && isLoading) return <SkeletonRows />
  if (state.layout === 'week') return <LibraryWeek items={shown} state={state} change={change} />
  if (shown.length > 0) {
    return (
      <LibraryList
        key={`${state.view} ${state.collectionScope} ${state.layout}`}
        label={title}
        items={shown}
        layout={state.layout}
        selection={selection}
        actions={actions}
        onToggleAll={selection.toggleAll}
        canFile={canFileRecording}
        onDrag={(event, item) =>
          startRecordingsDrag(event, selection.checked.has(item.key) ? selection.ticked : [item], null)
        }
        onDelete={onDelete}
      />
    )
  }
  if (activeFilterCount(state) > 0 || state.company) {
    const text = state.q.trim()
    const clear = () =>
      change({ source: 'any', collection: 'any', person: null, status: 'any', kept: 'any', q: '', company: null })
    return (
      <EmptyState
        title={t('v2LibraryNoMatch')}
        action={
          <>
            {/* This page knows names and summaries, and not what was said. */}
            {text && (
              <Button onClick={() => useFramePanels.getState().open('search', text)}>
                {t('v2SearchInside', { query: text })}
              </Button>
            )}
            <Button onClick={clear}>{t('v2LibraryClearFilters')}</Button>
          </>
        }
        className={centred}
      />
    )
  }
  if (running && state.view === 'all' && !state.collectionScope) {
    const action = <Button onClick={running.bringForward}>{t('v2LibraryOpenRunning')}</Button>
    return <EmptyState accent title={t('v2LibraryRunning')} action={action} className={centred} />
  }
  const place = state.view === 'imports' ? PLACES.upload : PLACES.record
  const action = state.view !== 'shared' && (
    <Button asChild>
      <Link to={place.href}>{t(place.label)}</Link>
    </Button>
  )
  return <EmptyState accent title={t(emptyText(state))} action={action} className={centred} />
}

function emptyText({ view, collectionScope }: LibraryState): Key {
  if (view === 'shared') return 'v2LibraryEmptyShared'
  if (view === 'local') return 'v2LibraryEmptyLocal'
  return view === 'all' && !collectionScope ? 'v2LibraryEmptyAll' : 'v2LibraryEmptyScope'
}

function RetryQuestion({ item, onClose }: { item: LibraryItem | null; onClose(): void }) {
  const { t } = useT(libraryPageWords)
  const retry = useRetry()
  return (
    <ConfirmDialog
      open={item !== null}
      onOpenChange={onClose}
      title={t('v2LibraryRetryTitle')}
      description={t('v2LibraryRetryBody')}
      confirmText={t('v2LibraryRetry')}
      onConfirm={() => item && retry(item)}
    />
  )
}

interface CountLineProps {
  state: LibraryState
  library: LibraryItems
  shown: LibraryItem[]
  companyIds: ReadonlySet<string> | undefined
}

/** The account's own number where it is known, as in the sidebar. What is only here is added in words. */
function CountLine({ state, library, shown, companyIds }: CountLineProps) {
  const { t, number } = useT(libraryPageWords)
  const counts = useLibraryCounts()
  const { view, collectionScope, company } = state
  const isFiltered = activeFilterCount(state) > 0
  const inView = useMemo(() => {
    const unfiltered = { ...DEFAULT_LIBRARY_STATE, view, collectionScope, company }
    return isFiltered ? filterLibraryItems(library.items, unfiltered, null, companyIds).length : 0
  }, [isFiltered, library.items, view, collectionScope, company, companyIds])
  const isNarrowed = Boolean(collectionScope || company)
  // For somebody who keeps all recordings here, "0 recordings, plus 12" would be an odd way to say 12.
  const total = isNarrowed ? null : headerTotal(state.view, counts) || null

  function line(): string {
    if (isFiltered) {
      // The account counts nothing that is only here, so that more could be shown than there are.
      const all = Math.max(total ?? 0, inView)
      return t('v2LibraryFilteredCount', { shown: number(shown.length), total: number(all) })
    }
    const onlyHere = shown.filter(({ kept }) => kept === 'computer').length
    const recordings = t('v2LibraryRecordingCount', { count: total ?? shown.length })
    if (onlyHere === 0 || (total === null && onlyHere === shown.length)) return recordings
    const part = t(total === null ? 'v2LibraryOnlyHereCount' : 'v2LibraryOnlyHereExtra', { count: onlyHere })
    return t('v2LibraryCountLine', { recordings, onlyHere: part })
  }
  return (
    <span role="status" className="block min-h-5 tabular-nums">
      {library.loaded ? line() : t('libraryCounting')}
    </span>
  )
}
