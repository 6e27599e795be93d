import { cn } from './cn'

/**
 * Soft light along the top of the nearest positioned parent. Content above it must be positioned too. It is a layer of its
 * own: a computer without a graphics card would else paint its blur anew with every change beside it.
 */
export function AuroraLights({ className }: { className?: string }) {
  return (
    <div
      aria-hidden
      className={cn(
        'mask-b-from-30% pointer-events-none will-change-transform absolute inset-x-0 top-0 h-105 overflow-hidden',
        className,
      )}
    >
      <div className="qv-aurora-light" data-light="1" />
      <div className="qv-aurora-light" data-light="2" />
      <div className="qv-aurora-light" data-light="3" />
    </div>
  )
}
