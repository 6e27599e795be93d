import { LanguageSelect } from '@renderer/components/language/LanguageSelect'
import { QWEN3_TARGET_LANGUAGES } from '@renderer/components/language/languages'
import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '@renderer/components/ui/Collapsible'
import { cn } from '@renderer/components/ui/cn'
import { Switch } from '@renderer/components/ui/Switch'
import { useT } from '@renderer/lib/i18n'
import { ChevronDown } from 'lucide-react'
import { type ComponentProps, useId } from 'react'
import { importWords } from '../words'
import type { TranscriptionOptionsState } from './use-local-transcription-routing'

interface TranscriptionOptionsProps {
  options: TranscriptionOptionsState
  onChange(options: TranscriptionOptionsState): void
  /** This computer transcribes, which has no options for the text. */
  offlineMode: boolean
  canTranslate: boolean
  canFindSpeakers: boolean
}

const TEXT_OPTIONS = [
  { key: 'punctuate', label: 'optionsPunctuation', description: 'optionsPunctuationNote' },
  { key: 'formatText', label: 'optionsFormatting', description: 'optionsFormattingNote' },
  { key: 'fillerWords', label: 'optionsFillers', description: 'optionsFillersNote' },
  { key: 'piiRedaction', label: 'optionsPii', description: 'optionsPiiNote' },
  { key: 'profanityFilter', label: 'optionsProfanity', description: 'optionsProfanityNote' },
] as const

export function TranscriptionOptions(props: TranscriptionOptionsProps) {
  const { options, onChange, offlineMode, canTranslate, canFindSpeakers } = props
  const { t } = useT(importWords)
  const change = (changes: Partial<TranscriptionOptionsState>) => onChange({ ...options, ...changes })
  const translates = canTranslate && options.translateToEnglish
  const translateNote = !canTranslate
    ? 'optionsTranslateNoModel'
    : translates && !offlineMode
      ? 'optionsDisabledByTranslation'
      : 'optionsTranslateNote'
  return (
    <Collapsible>
      <CollapsibleTrigger asChild>
        <Button variant="ghost" className="group -ms-3 aria-expanded:not-hover:bg-transparent">
          {t('optionsTitle')}
          <ChevronDown className="transition group-aria-expanded:rotate-180" />
        </Button>
      </CollapsibleTrigger>
      <CollapsibleContent asChild>
        <Card as="div" className="mt-2 flex flex-col gap-4">
          <LanguageRow
            label={t('optionsLanguage')}
            value={options.language}
            onChange={(language) => change({ language })}
          />
          <ToggleOption
            label={t('optionsTranslate')}
            description={t(translateNote)}
            checked={translates}
            disabled={!canTranslate}
            onChange={() => change({ translateToEnglish: !translates })}
          />
          {translates && (
            <LanguageRow
              label={t('optionsTargetLanguage')}
              options={QWEN3_TARGET_LANGUAGES}
              value={options.targetLanguage}
              onChange={(targetLanguage) => change({ targetLanguage })}
            />
          )}
          <ToggleOption
            label={t('optionsSpeakers')}
            description={t(canFindSpeakers ? 'optionsSpeakersNote' : 'optionsSpeakersNoModel')}
            checked={canFindSpeakers && options.diarize}
            disabled={!canFindSpeakers}
            onChange={() => change({ diarize: !options.diarize })}
          />
          {!offlineMode &&
            TEXT_OPTIONS.map(({ key, label, description }) => (
              <ToggleOption
                key={key}
                label={t(label)}
                description={t(description)}
                checked={!translates && options[key]}
                disabled={translates}
                onChange={() => change({ [key]: !options[key] })}
              />
            ))}
        </Card>
      </CollapsibleContent>
    </Collapsible>
  )
}

function LanguageRow({ label, ...select }: ComponentProps<typeof LanguageSelect> & { label: string }) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1.5">
      <p className="font-label">{label}</p>
      <LanguageSelect aria-label={label} className="w-56 @max-lg/page:w-full" {...select} />
    </div>
  )
}

interface ToggleOptionProps {
  label: string
  /** Says why, when it is disabled. */
  description: string
  checked: boolean
  onChange(): void
  disabled?: boolean
}

function ToggleOption({ label, description, checked, onChange, disabled }: ToggleOptionProps) {
  const descriptionId = useId()
  return (
    <div className="flex items-center justify-between gap-4">
      <div>
        <p className={cn('font-label', disabled && 'text-tx2')}>{label}</p>
        <p id={descriptionId} className="text-small text-tx2">
          {description}
        </p>
      </div>
      <Switch
        aria-label={label}
        aria-describedby={descriptionId}
        checked={checked}
        disabled={disabled}
        onCheckedChange={onChange}
      />
    </div>
  )
}
