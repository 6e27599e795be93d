import { useT } from '@renderer/lib/i18n'
import type { MomentPin } from '@shared/notes/moments'
import { clockText } from '@shared/time/clock'
import { Bookmark, Camera } from 'lucide-react'
import { readerNotesWords } from './words'

/** Beside a line of the transcript: the person marked something here, or took a screenshot. */
export function MomentMarker({ pins }: { pins: MomentPin[] }) {
  const { t } = useT(readerNotesWords)
  if (pins.length === 0) return null
  const label = pins
    .map(({ kind, atSec }) =>
      t(kind === 'screenshot' ? 'v2MomentScreenshotAt' : 'v2MomentBookmarkAt', { time: clockText(atSec) }),
    )
    .join(', ')
  const isCamera = pins.every(({ kind }) => kind === 'screenshot')
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      data-reader-moment={[...new Set(pins.map(({ kind }) => kind))].join(' ')}
      className="inline-grid size-5 shrink-0 place-items-center rounded-round bg-fill text-tx2"
    >
      {isCamera ? <Camera className="size-3" /> : <Bookmark className="size-3 fill-current" />}
    </span>
  )
}
