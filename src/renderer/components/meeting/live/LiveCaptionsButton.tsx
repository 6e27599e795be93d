import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { useLiveCaptions } from '@renderer/lib/live/use-live-captions'
import { Captions } from 'lucide-react'
import { CHIP_CLASSES } from './Chip'
import { liveWords } from './words'

interface LiveCaptionsButtonProps {
  /** `chip` stands among the facts of a recording, `icon` where there is little room. */
  look: 'chip' | 'icon' | 'button'
}

/** Opens and closes the captions window. Until words can come, it only says that there will be captions. */
export function LiveCaptionsButton({ look }: LiveCaptionsButtonProps) {
  const { t } = useT(liveWords)
  const { available, open, toggle } = useLiveCaptions()
  const label = t('liveCaptions')
  const title = t(open ? 'liveCaptionsHide' : 'liveCaptionsShow')
  const state = { 'aria-pressed': open, disabled: !available, title, onClick: toggle }

  if (look === 'chip') {
    return (
      <button
        type="button"
        className={cn(
          CHIP_CLASSES,
          'shrink-0 transition disabled:opacity-50',
          open ? 'bg-fill hover:bg-fill2' : 'text-tx2 hover:bg-hover',
        )}
        {...state}
      >
        <Captions className="size-3.5" />
        {label}
      </button>
    )
  }
  return (
    <Button
      variant={look === 'icon' ? 'ghost' : 'soft'}
      size={look === 'icon' ? 'icon-sm' : 'md'}
      aria-label={label}
      className="aria-pressed:bg-here aria-pressed:text-tx"
      {...state}
    >
      <Captions />
      {look === 'button' && label}
    </Button>
  )
}
