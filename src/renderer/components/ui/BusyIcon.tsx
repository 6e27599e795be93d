/*
 * Swaps an icon for a spinner while busy, giving both the same classes.
 */
import type { LucideIcon } from 'lucide-react'
import { Spinner } from './Spinner'

interface BusyIconProps {
  busy: boolean
  icon: LucideIcon
  className?: string
}

export function BusyIcon({ busy, icon: Icon, className }: BusyIconProps) {
  return busy ? <Spinner className={className} /> : <Icon aria-hidden className={className} />
}
