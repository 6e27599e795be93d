import { cn } from '@renderer/components/ui/cn'
import { Input } from '@renderer/components/ui/Input'
import { useT } from '@renderer/lib/i18n'
import type { Seconds } from '@shared/time/durations'
import { useId } from 'react'
import { formatClipTime } from './clip-time'
import { mediaWords } from './words'

interface TimeRangeFieldsProps {
  from: string
  to: string
  onFrom(text: string): void
  onTo(text: string): void
  /** What is wrong with the two, in words. */
  problem: string | null
  /** False when both are right, but lead to nothing. */
  isWrong?: boolean
  /** Of what lies between them. */
  length: Seconds | null
  disabled: boolean
}

/** From when to when a recording is cut. */
export function TimeRangeFields({ from, to, onFrom, onTo, length, disabled, ...props }: TimeRangeFieldsProps) {
  const { problem, isWrong = true } = props
  const { t } = useT(mediaWords)
  const noteId = useId()
  const field = (label: string, value: string, onChange: (text: string) => void) => (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field is inside
    <label className="flex min-w-0 flex-1 flex-col gap-1.5">
      <span className="text-small text-tx2">{label}</span>
      <Input
        dir="ltr"
        inputMode="decimal"
        autoComplete="off"
        className="tabular-nums rtl:text-end"
        value={value}
        disabled={disabled}
        aria-invalid={problem !== null && isWrong}
        aria-describedby={noteId}
        onChange={({ target }) => onChange(target.value)}
      />
    </label>
  )
  return (
    <div className="flex flex-col gap-2">
      <div className="flex gap-4">
        {field(t('v2ClipFrom'), from, onFrom)}
        {field(t('v2ClipTo'), to, onTo)}
      </div>
      <p id={noteId} aria-live="polite" className={cn('text-small', problem && isWrong ? 'text-bad' : 'text-tx3')}>
        {problem ?? (length !== null && t('v2ClipLength', { length: formatClipTime(length) }))}
      </p>
    </div>
  )
}
