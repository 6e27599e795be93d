import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Dialog, DialogContent, DialogTitle } from '@renderer/components/ui/Dialog'
import { EmptyState } from '@renderer/components/ui/EmptyState'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Input } from '@renderer/components/ui/Input'
import { Skeleton } from '@renderer/components/ui/Skeleton'
import { desktop, launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { foldAccents } from '@shared/text/fold'
import { useQuery } from '@tanstack/react-query'
import { Check, RefreshCw } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { moveFocusInGrid } from './grid-keys'
import { isWindowSource, SourcePicture } from './SourcePicture'
import { screenSourceWords } from './words'

interface SourceListProps {
  /** The dialog does not close by itself. */
  onSelect(source: ScreenCaptureSource): void
  selectedSourceId?: string
  /** Stands under the grid. */
  footer?: ReactNode
}

interface SourceSelectorProps extends SourceListProps {
  isOpen: boolean
  onClose(): void
}

/** Asks for a screen or a window. */
export function SourceSelector({ isOpen, onClose, ...list }: SourceSelectorProps) {
  const { t } = useT(screenSourceWords)
  return (
    <Dialog open={isOpen} onOpenChange={onClose}>
      <DialogContent aria-describedby={undefined} className="max-w-200 gap-0 overflow-hidden p-0">
        <DialogTitle className="px-6 pt-5.5">{t('screenPickerTitle')}</DialogTitle>
        <SourceList {...list} />
      </DialogContent>
    </Dialog>
  )
}

function SourceList({ onSelect, selectedSourceId, footer }: SourceListProps) {
  const { t } = useT(screenSourceWords)
  const [search, setSearch] = useState('')
  const { data: sources = [], isPending, isFetching, isError, refetch } = useSources()
  const shown = sources.filter(({ name }) => foldAccents(name).includes(foldAccents(search)))
  const groups = [
    {
      label: t('screenPickerScreens'),
      note: launchValues.hasOverlays ? t('screenPickerCard') : '',
      sources: shown.filter((source) => !isWindowSource(source)),
    },
    { label: t('screenPickerWindows'), note: '', sources: shown.filter(isWindowSource) },
  ]

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys move between the buttons inside
    <div
      className="flex min-h-0 flex-1 flex-col"
      onKeyDown={(event) => {
        if (isComposing(event.nativeEvent)) return
        const isSearching = event.target instanceof HTMLInputElement
        if (!isSearching || event.key === 'ArrowDown') moveFocusInGrid(event, '[data-source-id]')
        else if (event.key === 'Enter' && search && shown[0]) onSelect(shown[0])
      }}
    >
      <div className="flex gap-2 px-6 pt-4 pb-3">
        <Input
          type="search"
          aria-label={t('screenPickerSearch')}
          placeholder={t('screenPickerSearch')}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <IconButton label={t('screenPickerRefresh')} disabled={isFetching} onClick={() => refetch()}>
          <RefreshCw className={cn(isFetching && 'animate-spin')} />
        </IconButton>
      </div>
      <div className="@container min-h-60 flex-1 overflow-y-auto px-6 pb-6" aria-busy={isFetching}>
        {isPending && <LoadingGrid />}
        {!isPending && shown.length === 0 && (
          <EmptyState
            role="status"
            title={t(isError ? 'screenPickerFailed' : search ? 'screenPickerNoneFits' : 'screenPickerNone')}
            description={!isError && !search && t('screenPickerNoneBody')}
            action={
              !search && (
                <Button loading={isFetching} onClick={() => refetch()}>
                  {t('screenPickerRefresh')}
                </Button>
              )
            }
          />
        )}
        {groups.map(
          ({ label, note, sources }) =>
            sources.length > 0 && (
              <SourceGroup
                key={label}
                label={label}
                note={note}
                sources={sources}
                selectedId={selectedSourceId}
                onSelect={onSelect}
              />
            ),
        )}
      </div>
      {footer && <div className="border-t px-6 py-4">{footer}</div>}
    </div>
  )
}

const GRID_CLASSES = 'grid grid-cols-2 gap-3 @min-[560px]:grid-cols-3'

interface SourceGroupProps {
  label: string
  note: string
  sources: ScreenCaptureSource[]
  selectedId?: string
  onSelect(source: ScreenCaptureSource): void
}

function SourceGroup({ label, note, sources, selectedId, onSelect }: SourceGroupProps) {
  const { t } = useT(screenSourceWords)
  const headingId = useId()
  return (
    <section aria-labelledby={headingId}>
      <h3 id={headingId} className="pt-2 pb-2 font-label text-small text-tx2">
        {label}
      </h3>
      {note && <p className="-mt-1 pb-2 text-small text-tx3">{note}</p>}
      <div className={GRID_CLASSES}>
        {sources.map((source) => {
          const isSelected = source.id === selectedId
          return (
            <button
              key={source.id}
              type="button"
              data-source-id={source.id}
              aria-pressed={isSelected}
              title={source.name}
              onClick={() => onSelect(source)}
              className={cn(
                'flex min-w-0 flex-col gap-2 rounded-card p-2 text-start inset-ring inset-ring-line transition-shadow',
                isSelected ? 'inset-ring-2 inset-ring-acctx' : 'hover:bg-hover hover:inset-ring-line2',
              )}
            >
              <SourcePicture source={source} className="w-full" />
              <span className="flex w-full items-center gap-1.5 px-1 pb-0.5 text-small">
                {isSelected && <Check aria-label={t('screenPickerPicked')} className="size-3.5 text-acctx" />}
                <bdi className="truncate font-label">{source.name}</bdi>
              </span>
            </button>
          )
        })}
      </div>
    </section>
  )
}

function LoadingGrid() {
  return (
    <div className={cn(GRID_CLASSES, 'pt-9')}>
      {['a', 'b', 'c'].map((key) => (
        <Skeleton key={key} className="aspect-video h-auto rounded-card" />
      ))}
    </div>
  )
}

/** The pictures are of this moment, so they are not kept for the next time. */
function useSources() {
  return useQuery({
    queryKey: ['recorder', 'sources'],
    async queryFn() {
      const sources = await desktop.recorder.getSources()
      useScreenRecordingStore.getState().setAvailableSources(sources)
      return sources
    },
    staleTime: 0,
    gcTime: 0,
    retry: false,
  })
}
