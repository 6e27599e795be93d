import { cn } from '@renderer/components/ui/cn'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import { TriangleAlert } from 'lucide-react'
import { readerFrameWords } from './words'

type VideoLegState = 'uploading' | 'failed'

export function readVideoLegState(state: unknown): VideoLegState | null {
  return state === 'uploading' || state === 'failed' ? state : null
}

/** For a screen recording whose sound arrived before its picture. */
export function VideoLegNotice({ state }: { state: VideoLegState | null }) {
  const { t } = useT(readerFrameWords)
  if (!state) return null
  const hasFailed = state === 'failed'
  return (
    <p role="status" data-state={state} className={cn('flex items-center gap-2 text-tx2', hasFailed && 'text-bad')}>
      {hasFailed ? <TriangleAlert aria-hidden className="size-4" /> : <Spinner className="size-3.5" />}
      {t(hasFailed ? 'videoLegFailed' : 'videoLegUploading')}
    </p>
  )
}
