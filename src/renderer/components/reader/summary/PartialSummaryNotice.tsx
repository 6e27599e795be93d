import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import { Info } from 'lucide-react'
import { summaryWords } from './words'

interface PartialSummaryNoticeProps {
  promptTokens: number
  /** How much of the beginning did not fit into the model. */
  droppedTokens: number
}

/** Says that a summary was written from the end of a long transcript only. */
export function PartialSummaryNotice({ promptTokens, droppedTokens }: PartialSummaryNoticeProps) {
  const { t } = useT(summaryWords)
  const percent = retainedPercent(promptTokens, droppedTokens)
  return (
    <p className="flex flex-wrap items-center gap-x-2 gap-y-1 text-tx2">
      <Info aria-hidden className="size-4 shrink-0" />
      {t('txSummaryPartial', { percent })}
      <Dialog>
        <DialogTrigger asChild>
          <Button variant="link">{t('txSummaryPartialWhy')}</Button>
        </DialogTrigger>
        <DialogContent>
          <DialogHeader>
            <DialogTitle>{t('txSummaryPartialTitle')}</DialogTitle>
            <DialogDescription>{t('txSummaryPartialBody', { percent })}</DialogDescription>
          </DialogHeader>
        </DialogContent>
      </Dialog>
    </p>
  )
}

/** Never 100, which would contradict the notice, and never 0 while anything was read. */
export function retainedPercent(promptTokens: number, droppedTokens: number): number {
  if (!(promptTokens > 0 && promptTokens < Infinity)) return 0
  const dropped = droppedTokens > 0 && droppedTokens < Infinity ? droppedTokens : 0
  const percent = Math.round((Math.max(0, promptTokens - dropped) / promptTokens) * 100)
  return Math.min(99, Math.max(1, percent))
}
