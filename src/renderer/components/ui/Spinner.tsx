/*
 * A turning circle for waits, hidden from screen readers.
 */
import { LoaderCircle } from 'lucide-react'
import { cn } from './cn'

export function Spinner({ className }: { className?: string }) {
  // `animate-spin` comes last, so it beats a caller's animation.
  return <LoaderCircle aria-hidden data-slot="button-spinner" className={cn(className, 'animate-spin')} />
}
