/*
 * Asks what a voice is to be used for, notes or captions, and hands the pick to the caller. It
 * keeps no selection of its own: the picked radio follows `value`.
 */
import { cn } from '@renderer/components/ui/cn'
import { Radio, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useT } from '@renderer/lib/i18n'
import type { VoicePurpose } from '@shared/cloud/account'
import { useId } from 'react'
import { voiceWords } from './words'

const TEXTS = { notes: 'purposeNotes', captions: 'purposeCaptions' } as const

interface VoicePurposeChoiceProps {
  /** Without one nothing is picked. */
  value?: VoicePurpose
  onChange(purpose: VoicePurpose): void
  disabled?: boolean
  /** For a dialog that somebody else reads over the shoulder. */
  large?: boolean
}

/**
 * The group gets an empty string where `value` is missing, and the handler drops an empty pick, so
 * `onChange` is called with a real purpose or not at all.
 */
export function VoicePurposeChoice({ value, onChange, disabled, large }: VoicePurposeChoiceProps) {
  const { t } = useT(voiceWords)
  // Prefix for the radio ids, so that a label finds its own radio even if this choice is on the
  // page twice.
  const id = useId()
  return (
    <RadioGroup<VoicePurpose | ''>
      aria-label={t('purposeQuestion')}
      value={value ?? ''}
      onValueChange={(purpose) => purpose && onChange(purpose)}
      disabled={disabled}
      className="-mx-2.5 flex flex-col gap-0.5"
    >
      {(['notes', 'captions'] as const).map((purpose) => (
        <label
          key={purpose}
          htmlFor={`${id}-${purpose}`}
          className={cn('flex items-center gap-2.5 rounded-control px-2.5 py-2 hover:bg-hover', large && 'text-read')}
        >
          <Radio id={`${id}-${purpose}`} value={purpose} />
          <span className="min-w-0 text-pretty">{t(TEXTS[purpose])}</span>
        </label>
      ))}
    </RadioGroup>
  )
}
