import { Button } from '@renderer/components/ui/Button'
import { IconButton } from '@renderer/components/ui/IconButton'
import { useT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import type { BackWay, Neighbours } from '@renderer/lib/reader/reader-list'
import { ArrowLeft, ChevronLeft, ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { readerFrameWords } from './words'

interface ReaderTopRowProps {
  way: BackWay
  neighbours: Neighbours
  onBack(): void
  onOpen(id: string): void
  /** At the end of the row. */
  children?: ReactNode
}

/** The way back, the neighbours in the list, and what can be done with the recording. */
export function ReaderTopRow({ way, neighbours, onBack, onOpen, children }: ReaderTopRowProps) {
  const { t } = useT(readerFrameWords)
  const { position, total, previous, next } = neighbours
  return (
    <div className="flex min-h-9 items-center gap-x-3">
      <Button variant="ghost" onClick={onBack} className="-ms-3 min-w-0 shrink">
        <ArrowLeft className="rtl:-scale-x-100" />
        <bdi className="truncate">{way.label ?? t(labelOf(way))}</bdi>
      </Button>
      {position > 0 && total > 1 && (
        <div className="flex shrink-0 items-center gap-0.5 text-small text-tx2">
          <span className="@max-[600px]/reader:sr-only me-1 tabular-nums">
            {t('readerPosition', { position, total })}
          </span>
          <IconButton
            size="sm"
            label={t('readerPrevious')}
            shortcut="K"
            disabled={!previous}
            onClick={() => previous && onOpen(previous)}
          >
            <ChevronLeft className="rtl:-scale-x-100" />
          </IconButton>
          <IconButton
            size="sm"
            label={t('readerNext')}
            shortcut="J"
            disabled={!next}
            onClick={() => next && onOpen(next)}
          >
            <ChevronRight className="rtl:-scale-x-100" />
          </IconButton>
        </div>
      )}
      <div className="ms-auto flex shrink-0 items-center gap-1">{children}</div>
    </div>
  )
}

function labelOf({ place, previousKey }: BackWay) {
  if (place !== 'previous') return PLACES.all.label
  return previousKey ? PLACES[previousKey].label : 'readerBack'
}
