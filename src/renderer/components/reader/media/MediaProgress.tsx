/*
 * Shows a label above a progress bar and writes the percentage beside the label only when there is
 * one; null still reaches the bar but is never printed as a number.
 */
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { useT } from '@renderer/lib/i18n'
import { mediaWords } from './words'

/** Without a percentage the bar only moves. */
export function MediaProgress({ label, percent }: { label: string; percent: number | null }) {
  const { t } = useT(mediaWords)
  return (
    <div className="flex flex-col gap-2">
      <div className="flex justify-between gap-4 text-small text-tx2">
        <span>{label}</span>
        {percent !== null && <span className="tabular-nums">{t('readerSavingPercent', { percent })}</span>}
      </div>
      <ProgressBar label={label} value={percent} />
    </div>
  )
}
