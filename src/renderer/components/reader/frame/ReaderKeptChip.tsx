import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import type { KeptAt } from '@renderer/lib/reader/open-recording'
import { Globe, Laptop } from 'lucide-react'
import { readerFrameWords } from './words'

const CHIP_CLASSES = 'inline-flex items-center gap-1.5'

interface ReaderKeptChipProps {
  kept: KeptAt
  /** Of a recording that is still only here, and bound for the cloud. */
  transit?: Transcript['syncTransient']
}

export function ReaderKeptChip({ kept, transit }: ReaderKeptChipProps) {
  const { t } = useT(readerFrameWords)
  if (kept === 'cloud') {
    return (
      <span data-reader-kept="cloud" className={CHIP_CLASSES}>
        <Globe aria-hidden className="size-3.5" />
        {t('v2ReaderKeptCloud')}
      </span>
    )
  }
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard reaches the hint too */}
        <span data-reader-kept="local" tabIndex={0} className={`${CHIP_CLASSES} rounded-mark`}>
          <Laptop aria-hidden className="size-3.5" />
          {transit ? t('readerTransit', { state: transit }) : t('v2ReaderKeptLocal')}
        </span>
      </TooltipTrigger>
      <TooltipContent>
        {transit ? t('readerTransitHint', { state: transit }) : t('v2ReaderKeptLocalHint')}
      </TooltipContent>
    </Tooltip>
  )
}
