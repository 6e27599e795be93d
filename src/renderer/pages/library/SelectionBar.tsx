import { LOCAL_TRASH_RETENTION_DAYS } from '@bridge/namespaces/offline/queue'
import { focusActiveRow } from '@renderer/components/library/use-row-list'
import { SelectionDock } from '@renderer/components/page/SelectionDock'
import { ApplyPostProcessingModal } from '@renderer/components/reader/translations/post-processing/ApplyPostProcessingModal'
import { SyncToCloudChoiceDialog } from '@renderer/components/sync/SyncToCloudChoiceDialog'
import { Button } from '@renderer/components/ui/Button'
import { ConfirmDialog } from '@renderer/components/ui/ConfirmDialog'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import type { LibraryItem } from '@renderer/lib/library-list/items'
import type { Collection } from '@shared/cloud/collections'
import type { StagingId } from '@shared/ids'
import { stagingIdOf } from '@shared/recordings/ids'
import type { LucideIcon } from 'lucide-react'
import { CloudUpload, Download, FolderMinus, Languages, Layers, MessageCircle, Share2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { fetchWords, forTrash, hasTranscript, isOwnInAccount, type Split, split } from './bulk'
import { ShareDialog } from './ShareDialog'
import { COUNTED_FROM, type useBulkActions } from './use-bulk-actions'
import { libraryPageWords } from './words'

interface SelectionBarProps {
  ticked: LibraryItem[]
  actions: ReturnType<typeof useBulkActions>
  /** The one collection that the list is narrowed to. */
  scope: Collection | null
  onAddToCollection(anchor: HTMLElement): void
  onTrash(items: LibraryItem[]): void
  onClear(): void
}

/** Over the list while something is ticked. */
export function SelectionBar({ ticked, actions, scope, onAddToCollection, onTrash, onClear }: SelectionBarProps) {
  const { t } = useT(libraryPageWords)
  const [shared, setShared] = useState<Split | null>(null)
  const [toTranslate, setToTranslate] = useState<string[]>([])
  const [toSync, setToSync] = useState<StagingId[]>([])
  const [isSyncOpen, setSyncOpen] = useState(false)

  const words = scope ? 'crowded' : 'roomy'
  const inAccount = split(ticked, isOwnInAccount)
  const onlyHere = split(ticked, ({ kept }) => kept === 'computer')
  const trash = forTrash(ticked)
  const needsWords = ticked.some(hasTranscript) ? undefined : t('v2LibraryBulkNoTranscript')
  const needsAccount = inAccount.take.length === 0 ? t('v2LibraryBulkNeedsCloud') : undefined

  return (
    <>
      {ticked.length > 0 && (
        <SelectionDock
          label={t('v2LibraryBulkSelected', { count: ticked.length })}
          count={t('v2LibraryBulkSelected', { count: ticked.length })}
          clearLabel={t('v2LibraryBulkClear')}
          onClear={onClear}
        >
          <Action icon={Layers} words={words} onClick={({ currentTarget }) => onAddToCollection(currentTarget)}>
            {t('v2LibraryAddCollection')}
          </Action>
          <Action
            icon={MessageCircle}
            words={words}
            off={needsAccount}
            busy={actions.isAsking}
            onClick={() => void actions.ask(ticked)}
          >
            {t('v2LibraryBulkAsk')}
          </Action>
          <Action icon={Share2} words={words} off={needsAccount} onClick={() => setShared(inAccount)}>
            {t('v2LibraryBulkShare')}
          </Action>
          <Action
            icon={Download}
            words={words}
            off={needsWords}
            busy={actions.isDownloading}
            onClick={() => void actions.download(ticked)}
          >
            {t('v2LibraryBulkDownload')}
          </Action>
          <Action
            icon={Languages}
            words={words}
            off={needsWords}
            onClick={() =>
              setToTranslate(ticked.filter(hasTranscript).flatMap(({ transcriptId }) => transcriptId ?? []))
            }
          >
            {t('v2LibraryBulkTranslate')}
          </Action>
          <Action
            icon={CloudUpload}
            words={words}
            off={onlyHere.take.length === 0 ? t('v2LibraryBulkNothingHere') : undefined}
            onClick={() => {
              setToSync(onlyHere.take.flatMap(({ transcriptId }) => stagingIdOf(transcriptId) ?? []))
              setSyncOpen(true)
            }}
          >
            {t('v2LibraryBulkSync')}
          </Action>
          {scope && (
            <Action
              icon={FolderMinus}
              words="scope"
              busy={actions.isRemoving}
              onClick={() => void actions.removeFrom(scope, ticked)}
            >
              {t('v2LibraryBulkRemoveFrom', { name: scope.name })}
            </Action>
          )}
          <IconButton
            label={trash.take.length === 0 ? t('v2LibraryBulkNothingToTrash') : t('v2LibraryBulkTrash')}
            disabled={trash.take.length === 0 || actions.isTrashing}
            onClick={() => onTrash(ticked)}
          >
            <Trash2 />
          </IconButton>
        </SelectionDock>
      )}
      <ShareDialog shared={shared} onClose={() => setShared(null)} />
      <SyncToCloudChoiceDialog
        open={isSyncOpen}
        onOpenChange={setSyncOpen}
        clientStagingIds={toSync}
        onConfirm={(level) => actions.sync(ticked, level)}
      />
      {toTranslate.length > 0 && (
        <ApplyPostProcessingModal
          transcriptId=""
          isBulkMode
          bulkTranscriptIds={toTranslate}
          fetchBulkWords={fetchWords}
          onClose={() => setToTranslate([])}
        />
      )}
    </>
  )
}

interface TrashQuestionProps {
  /** Null while nothing is asked. */
  items: LibraryItem[] | null
  onConfirm(items: LibraryItem[]): Promise<unknown>
  onClose(): void
}

/** Names the recordings that can be moved, and waits for a few of them. A long run goes on behind the page. */
export function TrashQuestion({ items, onConfirm, onClose }: TrashQuestionProps) {
  const { t } = useT(libraryPageWords)
  // The dialog keeps its words while it fades out.
  const [shown, setShown] = useState(items ?? [])
  if (items && items !== shown) setShown(items)
  const { take } = forTrash(shown)
  const [only] = take
  return (
    <ConfirmDialog
      open={items !== null}
      onOpenChange={onClose}
      onCloseAutoFocus={(event) => {
        event.preventDefault()
        focusActiveRow()
      }}
      title={t('v2LibraryTrashTitle', { count: take.length })}
      description={
        <>
          {take.length === 1 && (
            <p className="wrap-anywhere mb-1 line-clamp-2 font-label text-tx">
              <bdi>{only?.name}</bdi>
            </p>
          )}
          {t('v2LibraryTrashBody', { days: LOCAL_TRASH_RETENTION_DAYS })}
        </>
      }
      confirmText={t('v2LibraryBulkTrash')}
      onConfirm={() => {
        const run = onConfirm(take)
        return take.length < COUNTED_FROM ? run : undefined
      }}
    />
  )
}

/** From which width of the page on an action shows its words. A collection's name needs room of its own. */
const WORDS = {
  roomy: { shown: '@5xl/page:inline hidden', spoken: '@5xl/page:hidden sr-only' },
  crowded: { shown: '@7xl/page:inline hidden', spoken: '@7xl/page:hidden sr-only' },
  scope: { shown: '@3xl/page:inline-block hidden max-w-60 truncate', spoken: '@3xl/page:hidden sr-only' },
}

interface ActionProps extends React.ComponentProps<typeof Button> {
  icon: LucideIcon
  words: keyof typeof WORDS
  /** Why it can't be used now. */
  off?: string
  busy?: boolean
  children: string
}

/** A button that is off opens no menu either. */
const OFF = { 'aria-disabled': true, onClick: undefined, onPointerDown: undefined, onKeyDown: undefined }

/** One that is off can still be hovered and focused: its hover text says why. */
function Action({ icon: Icon, words, off, busy, children, ...props }: ActionProps) {
  return (
    <Button
      {...props}
      {...(off && OFF)}
      variant="ghost"
      title={off ?? children}
      loading={busy}
      className="px-2.5 aria-disabled:opacity-50"
    >
      <Icon className="size-4" />
      <span className={WORDS[words].shown}>{children}</span>
      <span className={WORDS[words].spoken}>{children}</span>
    </Button>
  )
}
