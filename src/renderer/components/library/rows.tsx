/** The pieces of a row of the library. What is ticked, what is previewed and what opening does, the page decides. */

import { ADD_CHIP_CLASSES, CHIP_CLASSES, CollectionChip } from '@renderer/components/page/CollectionChip'
import { Button } from '@renderer/components/ui/Button'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { cn } from '@renderer/components/ui/cn'
import { type MessageKey, useT } from '@renderer/lib/i18n'
import type { LibraryItem, SourceKind, WorkingStage } from '@renderer/lib/library-list/items'
import { type ReaderParams, recordingHref } from '@renderer/lib/navigation/open-recording'
import { collectionHref } from '@renderer/lib/navigation/paths'
import { AudioLines, HardDrive, Laptop, Link2, type LucideIcon, Mic, Plus, Quote, Upload, Users } from 'lucide-react'
import type { MouseEvent } from 'react'
import { Link } from 'react-router'
import { ROW_TITLE_CLASSES } from './use-row-list'
import { libraryRowWords } from './words'

export interface RowSelection {
  checked: ReadonlySet<string>
  /** `range`: the rows from the one toggled last up to this one. */
  onToggle(item: LibraryItem, isOn: boolean, options?: { range?: boolean }): void
}

export interface RowActions {
  onOpen(item: LibraryItem, params?: ReaderParams): void
  /** While there is a pane beside the list that shows one row. */
  preview?: { selectedKey: string | null; onSelect(item: LibraryItem): void }
  onAddToCollection?(item: LibraryItem, anchor: HTMLElement): void
  onRetry?(item: LibraryItem): void
}

/** What belongs to one row: the list is one stop for Tab, and then each control of the row that is active. */
export interface RowProps {
  item: LibraryItem
  actions: RowActions
  tabIndex?: number
}

const STAGE_WORDS: Record<WorkingStage, MessageKey<typeof libraryRowWords>> = {
  syncing: 'v2LibraryStageSyncing',
  uploading: 'v2LibraryStageUploading',
  queued: 'v2LibraryStageQueued',
  transcribing: 'v2LibraryStageTranscribing',
}

const FAILURE_WORDS = {
  sync: 'v2LibraryFailedSync',
  local: 'v2LibraryFailedLocal',
  transcription: 'v2LibraryFailedTranscription',
} as const

/** More than any row can show; the rest would only be laid out and read aloud. */
const MOST_CHARACTERS = 300

/** Controls lie above the name, whose link covers the whole row. */
const ABOVE_NAME = 'relative z-1'

/** For what lies above the name only to show its own explanation: a click on it is still one on the name. */
const PASSES_CLICKS_ON = { onClick: clickName }

function clickName({ currentTarget, nativeEvent }: MouseEvent<HTMLElement>) {
  const name = currentTarget.closest('[data-library-row]')?.querySelector('[data-row-title]')
  name?.dispatchEvent(new window.MouseEvent(nativeEvent.type, nativeEvent))
}

export function itemHref({ transcriptId }: LibraryItem): string | null {
  return transcriptId && recordingHref(transcriptId)
}

/** A pointer shows the row in the pane. Enter does so too, and opens it once it is shown. */
function titleClickOpens(isSelected: boolean, clickDetail: number): boolean {
  return isSelected && clickDetail === 0
}

/** Where a recording is kept, if not all of it is in the account. For the others, that this computer wrote the words. */
export function KeptChip({ item: { kept, isTranscribedHere } }: { item: LibraryItem }) {
  const { t } = useT(libraryRowWords)
  if (kept === 'cloud') return isTranscribedHere && <OfflineBadge />
  const isHere = kept === 'computer'
  const Icon = isHere ? Laptop : Quote
  return (
    <span
      title={t(isHere ? 'v2LibraryKeptComputerHint' : 'v2LibraryKeptTextHint')}
      {...PASSES_CLICKS_ON}
      className={cn(CHIP_CLASSES, ABOVE_NAME, 'inset-ring inset-ring-line2 text-tx2')}
    >
      <Icon className="size-3.5 shrink-0" />
      <span className="truncate">{t(isHere ? 'v2LibraryKeptComputer' : 'v2LibraryKeptText')}</span>
    </span>
  )
}

function OfflineBadge() {
  const { t } = useT(libraryRowWords)
  return (
    <span
      role="img"
      aria-label={t('offlineBadgeAriaLabel')}
      title={t('offlineBadgeTitle')}
      {...PASSES_CLICKS_ON}
      className={cn(CHIP_CLASSES, ABOVE_NAME, 'bg-muted text-tx2')}
    >
      <HardDrive className="size-3.5 shrink-0" />
      {t('offlineBadgeLabel')}
    </span>
  )
}

export function useSourceLabel(): (source: SourceKind) => string {
  const { t } = useT(libraryRowWords)
  return (source) => t('v2LibrarySource', { source })
}

const SOURCE_ICONS: Record<SourceKind, LucideIcon> = {
  meeting: Users,
  live: AudioLines,
  mic: Mic,
  link: Link2,
  upload: Upload,
}

/** How the recording came in. */
export function Source({ source, className }: { source: SourceKind; className?: string }) {
  const label = useSourceLabel()(source)
  const Icon = SOURCE_ICONS[source]
  return (
    <span title={label} className={cn('items-center gap-1.5 text-small text-tx2', className)}>
      <Icon aria-hidden className="size-3.5 shrink-0 text-tx3" />
      <span className="line-clamp-2">{label}</span>
    </span>
  )
}

/** The quiet line under the name of a row that can be read. */
export function SubLine({ item }: { item: LibraryItem }) {
  const { t } = useT(libraryRowWords)
  const { isShared, sharedByName, summary, kept } = item
  const sharer = sharedByName ? t('v2LibrarySharedBy', { name: sharedByName }) : t('v2LibrarySharedWithYou')
  const place =
    kept === 'computer' ? t('v2LibraryLocalNeverUploaded') : kept === 'text' ? t('v2LibraryLocalTextSynced') : ''
  const line = isShared ? sharer : summary || place
  return line ? (
    <span className="flex text-small text-tx2">
      <bdi className="truncate">{line}</bdi>
    </span>
  ) : null
}

/** What a row waits for, or what went wrong, with the action that mends it. */
export function StatusLine({ item, actions, tabIndex }: RowProps) {
  const { t } = useT(libraryRowWords)
  const { status } = item
  if (status.tone === 'ready') return null
  if (status.tone === 'offline') return <StatusText>{t('v2LibraryStageOffline')}</StatusText>
  if (status.tone === 'working') {
    const stage = t(STAGE_WORDS[status.stage])
    const percent = status.progress && Math.round(status.progress)
    return <StatusText>{percent ? t('v2LibraryStagePercent', { stage, percent }) : stage}</StatusText>
  }
  return (
    <span className="flex items-baseline gap-1.5 text-small text-bad">
      <span className="truncate">{t(FAILURE_WORDS[status.reason])}</span>
      {status.canRetry && actions.onRetry && (
        <Button
          variant="link"
          tabIndex={tabIndex}
          className={cn(ABOVE_NAME, 'text-small')}
          onClick={() => actions.onRetry?.(item)}
        >
          {t('v2LibraryRetry')}
        </Button>
      )}
    </span>
  )
}

function StatusText({ children }: { children: string }) {
  return <span className="block truncate text-small text-tx2">{children}</span>
}

/** The row's name, whose link or button covers the row: a click anywhere on it is a click on the name. */
export function RowName({ item, actions, tabIndex, state }: RowProps & { state?: ReaderParams }) {
  const { preview, onOpen } = actions
  const href = itemHref(item)
  const isSelected = preview?.selectedKey === item.key
  const text = item.name.slice(0, MOST_CHARACTERS)
  const name = <bdi className="truncate">{text}</bdi>
  const shared = {
    title: text,
    tabIndex,
    'data-row-title': '',
    onDoubleClick: preview && href ? () => onOpen(item, state) : undefined,
    className: cn('flex max-w-full', ROW_TITLE_CLASSES),
  }
  if (!href) {
    return preview ? (
      <button type="button" {...shared} aria-pressed={isSelected} onClick={() => preview.onSelect(item)}>
        {name}
      </button>
    ) : (
      <span title={text} className="flex font-label">
        {name}
      </span>
    )
  }
  const onClick = (event: MouseEvent) => {
    if (!preview || event.ctrlKey || event.metaKey || titleClickOpens(isSelected, event.detail)) return
    event.preventDefault()
    preview.onSelect(item)
  }
  return (
    <Link
      to={href}
      state={state}
      draggable={false}
      aria-current={isSelected || undefined}
      {...shared}
      onClick={onClick}
    >
      {name}
    </Link>
  )
}

interface RowCheckProps extends Omit<RowProps, 'actions'> {
  selection: RowSelection
}

export function RowCheck({ item, selection, tabIndex }: RowCheckProps) {
  const { t } = useT(libraryRowWords)
  const isChecked = selection.checked.has(item.key)
  return (
    <Checkbox
      checked={isChecked}
      tabIndex={tabIndex}
      aria-label={t('v2LibrarySelectRecording', { name: item.name })}
      onClick={(event) => {
        if (!event.shiftKey) return
        event.preventDefault()
        selection.onToggle(item, !isChecked, { range: true })
      }}
      onCheckedChange={(isOn) => selection.onToggle(item, isOn === true)}
      className={cn(ABOVE_NAME, !isChecked && 'opacity-45 focus-visible:opacity-100 group-hover/row:opacity-100')}
    />
  )
}

interface CollectionsProps extends RowProps {
  /** Whether it can be put in a collection at all. */
  canFile: boolean
  most?: number
}

export function Collections({ item, actions, canFile, tabIndex, most }: CollectionsProps) {
  const { t } = useT(libraryRowWords)
  const { onAddToCollection } = actions
  if (item.collections.length === 0) {
    if (!onAddToCollection || !canFile) return null
    return (
      <button
        type="button"
        tabIndex={tabIndex}
        aria-label={t('v2LibraryAddCollectionLabel', { name: item.name })}
        title={t('v2LibraryAddCollection')}
        onClick={({ currentTarget }) => onAddToCollection(item, currentTarget)}
        className={cn(
          ADD_CHIP_CLASSES,
          ABOVE_NAME,
          'max-w-full',
          // It keeps its place: there it takes the focus, and its panel stays beside it.
          'opacity-0 focus-visible:opacity-100 group-hover/row:opacity-100',
        )}
      >
        <Plus className="size-3.5" />
        {/* In a narrow window, it would take the place of the name. */}
        <span className="@max-3xl/page:hidden truncate">{t('v2LibraryAddCollection')}</span>
      </button>
    )
  }
  return (
    <span className="flex min-w-0 gap-1.5 overflow-hidden">
      {item.collections.slice(0, most).map((collection) => (
        <Link
          key={collection.id}
          to={collectionHref(collection.id)}
          tabIndex={tabIndex}
          draggable={false}
          className={cn(ABOVE_NAME, 'min-w-0 rounded-chip hover:brightness-110')}
        >
          <CollectionChip collection={collection} />
        </Link>
      ))}
    </span>
  )
}
