/*
 * Shows the moving logo bars, bare or as a loading status with the product name beside them if
 * wanted.
 */
import { commonWords, useT } from '@renderer/lib/i18n'
import type { ComponentProps } from 'react'
import { cn } from './cn'
import { LogoBars, type LogoSize } from './LogoBars'

interface AnimatedWaveformProps extends ComponentProps<'span'> {
  size?: LogoSize
}

/** The moving bars, for waits of more than two seconds. */
export function AnimatedWaveform(props: AnimatedWaveformProps) {
  return <LogoBars state="talking" {...props} />
}

/**
 * The wrapper takes `className` and the other props, and the bars get only `size`. Screen readers
 * hear the label "loading", unless the caller passes an `aria-label` of its own.
 */
export function AnimatedLogo({
  size = 'lg',
  showName = false,
  className,
  ...props
}: AnimatedWaveformProps & { showName?: boolean }) {
  const { t } = useT(commonWords)
  return (
    <span
      role="status"
      aria-label={t('loading')}
      className={cn('inline-flex items-center gap-3', className)}
      {...props}
    >
      <AnimatedWaveform size={size} />
      {showName && <span className="font-strong text-lead">{t('productName')}</span>}
    </span>
  )
}
