import { cn } from '@renderer/components/ui/cn'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import { AppWindow, Monitor } from 'lucide-react'

export function isWindowSource({ id }: Pick<ScreenCaptureSource, 'id'>): boolean {
  return id.startsWith('window:')
}

/** What the source showed when it was listed. Its name stands beside it. */
export function SourcePicture({ source, className }: { source: ScreenCaptureSource; className?: string }) {
  const Icon = isWindowSource(source) ? AppWindow : Monitor
  return (
    <span className={cn('grid aspect-video place-items-center overflow-hidden rounded-control bg-muted', className)}>
      {source.thumbnail ? (
        <img src={source.thumbnail} alt="" draggable={false} className="size-full object-contain" />
      ) : (
        <Icon className="size-5.5 text-tx3" />
      )}
    </span>
  )
}
