import { Button } from '@renderer/components/ui/Button'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import type { KeptAt } from '@renderer/lib/reader/open-recording'
import { Cloud, Laptop, Trash2 } from 'lucide-react'
import { Link } from 'react-router'
import { readerFrameWords } from './words'

const CHIP_CLASSES = 'inline-flex items-center gap-1.5'

interface ReaderKeptChipProps {
  kept: KeptAt
  /** Of a recording that is still only here, and bound for the cloud. */
  transit?: Transcript['syncTransient']
  /** Of the account, from which it can be restored. */
  isInTrash?: boolean
}

export function ReaderKeptChip({ kept, transit, isInTrash }: ReaderKeptChipProps) {
  const { t } = useT(readerFrameWords)
  if (isInTrash) {
    return (
      <Button asChild variant="link">
        <Link to="/transcripts?in=trash">
          <Trash2 />
          {t('screenSessionStatusTrashed')}
        </Link>
      </Button>
    )
  }
  if (kept === 'cloud') {
    return (
      <span data-reader-kept="cloud" className={CHIP_CLASSES}>
        <Cloud aria-hidden className="size-3.5" />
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
