/*
 * Shows a turning ring around a pulsing icon as a loading status. Given a label, it shows that
 * below; without one, the common word for loading is there for screen readers only.
 */
import { commonWords, useT } from '@renderer/lib/i18n'
import { Loader } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cn } from './cn'

const SIZE_CLASSES = {
  sm: { ring: 'size-12', icon: 'size-4' },
  md: { ring: 'size-16', icon: 'size-6' },
  lg: { ring: 'size-20', icon: 'size-8' },
}

interface GradientSpinnerProps extends ComponentProps<'div'> {
  size?: keyof typeof SIZE_CLASSES
  label?: string
}

export function GradientSpinner({ size = 'md', label, className, ...props }: GradientSpinnerProps) {
  const { t } = useT(commonWords)
  // The ring is a filled disc with its middle masked away. At `md`, with a radius of 32 px, the
  // mask hides all up to 28.5 px and shows all from 29.5 px, which leaves a soft-edged rim about 3
  // px wide.
  return (
    <div role="status" className={cn('inline-flex flex-col items-center gap-3 text-tx2', className)} {...props}>
      <div className={cn('relative grid place-items-center', SIZE_CLASSES[size].ring)}>
        <div className="mask-[radial-gradient(closest-side,transparent_calc(100%-3.5px),black_calc(100%-2.5px))] absolute inset-0 animate-[spin_2s_linear_infinite] rounded-round bg-conic from-transparent to-acc2" />
        <Loader className={cn('animate-breathe text-tx3', SIZE_CLASSES[size].icon)} />
      </div>
      <span className={label ? undefined : 'sr-only'}>{label ?? t('loading')}</span>
    </div>
  )
}
