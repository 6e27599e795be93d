import { BASE_LANGUAGES, ENGLISH_VARIANTS, type LanguageOption } from '@shared/text/languages'

export const QWEN3_TARGET_LANGUAGES: readonly LanguageOption[] = toOptions(BASE_LANGUAGES)

/** What pickers of the transcription language offer. */
export const LANGUAGES: readonly LanguageOption[] = [
  { value: '', label: 'Auto-detect' },
  ...toOptions([...BASE_LANGUAGES, ...ENGLISH_VARIANTS]),
]

export function getQwen3TargetLanguageLabel(code: string): string | undefined {
  return QWEN3_TARGET_LANGUAGES.find(({ value }) => value === code)?.label
}

export function getQwen3TargetLanguageCode(englishLabel: string): string | undefined {
  return QWEN3_TARGET_LANGUAGES.find(({ label }) => label === englishLabel)?.value
}

/** Plain letters need no `localeCompare`, whose data would take some 10 ms of each start. */
function toOptions(languages: readonly LanguageOption[]): LanguageOption[] {
  return languages
    .map(({ value, label }) => ({ value, label }))
    .sort((a, b) => Number(a.label > b.label) - Number(a.label < b.label))
}
