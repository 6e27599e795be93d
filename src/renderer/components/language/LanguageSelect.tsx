import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { useEffectiveUiLanguage } from '@renderer/lib/i18n'
import type { LanguageOption } from '@shared/text/languages'
import type { ComponentProps } from 'react'
import { LanguageIcon } from './LanguageFlag'
import { languageOptionLabel } from './labels'
import { LANGUAGES } from './languages'

/** The select takes an empty value for "nothing chosen", so automatic detection goes by another name inside. */
const AUTOMATIC = 'auto'

interface LanguageSelectProps extends Omit<ComponentProps<typeof SelectTrigger>, 'value' | 'onChange'> {
  /** Empty for automatic detection; undefined shows the placeholder. */
  value: string | undefined
  onChange: (value: string) => void
  options?: readonly LanguageOption[]
}

/** Automatic detection comes first, then the languages by their names in the UI language. */
export function LanguageSelect({ value, onChange, options = LANGUAGES, ...triggerProps }: LanguageSelectProps) {
  const uiLanguage = useEffectiveUiLanguage()
  const rows = options
    .map((option) => ({ code: option.value, name: languageOptionLabel(option) }))
    .sort((a, b) => Number(b.code === '') - Number(a.code === '') || a.name.localeCompare(b.name, uiLanguage))
  const isOffered = rows.some(({ code }) => code === value)

  return (
    <Select
      value={isOffered ? value || AUTOMATIC : ''}
      onValueChange={(code) => onChange(code === AUTOMATIC ? '' : code)}
    >
      <SelectTrigger {...triggerProps} />
      <SelectContent>
        {rows.map(({ code, name }) => (
          <SelectItem key={code} value={code || AUTOMATIC} textValue={name}>
            <span className="flex items-center gap-2.5">
              <LanguageIcon value={code} />
              <span className="truncate">{name}</span>
            </span>
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  )
}
