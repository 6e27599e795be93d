/*
 * Draws a radio group of target languages, with a short pinned set first and the rest behind a
 * button. The picked language belongs to the parent: it comes in as `value`, and a new pick goes
 * out through `onChange`. Only whether the long list is open is kept here, so folding it away
 * hides rows without changing the pick.
 */
import { LanguageIcon } from '@renderer/components/language/LanguageFlag'
import { languageOptionLabel } from '@renderer/components/language/labels'
import { LANGUAGES, QWEN3_TARGET_LANGUAGES } from '@renderer/components/language/languages'
import { Button } from '@renderer/components/ui/Button'
import { Radio, RadioGroup } from '@renderer/components/ui/RadioGroup'
import { useT } from '@renderer/lib/i18n'
import { useState } from 'react'
import { isSameLanguage } from '../language-tabs'
import { applyWords } from './words'

/**
 * The order here is the order on screen.
 */
const PINNED = ['en', 'en_uk', 'en_au', 'es', 'fr', 'de', 'it', 'ja', 'zh']

interface LanguageRowsProps {
  /** Left out. */
  source: string | null
  value: string | null
  onChange(language: string): void
  disabled: boolean
}

/** The languages that most people want first, and all of them on request. */
export function LanguageRows({ source, value, onChange, disabled }: LanguageRowsProps) {
  const { t } = useT(applyWords)
  const [isExpanded, setExpanded] = useState(false)
  // A code that is missing from `LANGUAGES` gets the code itself as its label.
  const labelOf = (code: string) => LANGUAGES.find((option) => option.value === code)?.label ?? code
  const pinned = PINNED.map((code) => ({ value: code, label: labelOf(code) }))
  // Pinned codes are taken out, as a second row with the same value would repeat its React key.
  const others = QWEN3_TARGET_LANGUAGES.filter((option) => !PINNED.includes(option.value))
  // With no known source nothing is left out. The filter runs on the joined list, so it holds for
  // pinned rows too.
  const shown = [...pinned, ...(isExpanded ? others : [])].filter(
    (option) => !source || !isSameLanguage(source, option.value),
  )
  return (
    <div className="flex flex-col items-start gap-2">
      <p className="text-small text-tx2">{t('txPostPickLanguage')}</p>
      <RadioGroup
        aria-label={t('txPostPickLanguage')}
        value={value ?? ''}
        onValueChange={onChange}
        disabled={disabled}
        className="grid w-full grid-cols-[repeat(auto-fill,minmax(8.5rem,1fr))] gap-x-3 gap-y-1"
      >
        {shown.map((option) => {
          const language = languageOptionLabel(option)
          return (
            // biome-ignore lint/a11y/noLabelWithoutControl: the radio button is inside
            <label key={option.value} className="flex min-h-7 min-w-0 items-center gap-2">
              <Radio value={option.value} aria-label={t('txPostTranslateToLanguage', { language })} />
              <LanguageIcon value={option.value} />
              <span className="truncate">{language}</span>
            </label>
          )
        })}
      </RadioGroup>
      <Button variant="link" aria-expanded={isExpanded} onClick={() => setExpanded(!isExpanded)}>
        {t(isExpanded ? 'txPostHideLanguages' : 'txPostMoreLanguages')}
      </Button>
    </div>
  )
}
