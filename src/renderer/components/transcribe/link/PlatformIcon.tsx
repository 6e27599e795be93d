import { cn } from '@renderer/components/ui/cn'
import { Link } from 'lucide-react'
import { BRAND_ICONS } from './brand-icons'

interface PlatformIconProps {
  /** As `detectPlatform` names it. */
  platform: string | null
  /** In the colour of the text. */
  isPlain?: boolean
  className?: string
}

/** A plain link for a site that is not in the list. */
export function PlatformIcon({ platform, isPlain, className }: PlatformIconProps) {
  const brand = BRAND_ICONS[platform ?? '']
  if (!brand) return <Link className={className} />
  return (
    <svg
      aria-hidden="true"
      viewBox="0 0 24 24"
      fill={(!isPlain && brand.color) || 'currentColor'}
      className={cn('size-4 shrink-0', className)}
    >
      <path d={brand.path} />
    </svg>
  )
}
