import { BASE_LANGUAGES, ENGLISH_VARIANTS } from '../text/languages'

const LANGUAGES = [...BASE_LANGUAGES, ...ENGLISH_VARIANTS]

const QWEN3_LABEL_TO_CODE: ReadonlyMap<string, string> = new Map([
  ...LANGUAGES.map(({ label, value }) => [label.toLowerCase(), value] as const),
  ['mandarin chinese', 'zh'],
])

/** Also takes a known code, which a page sends when it finds no label. Returns null for anything else. */
export function qwen3LabelToBcp47Code(label: string | null | undefined): string | null {
  const key = label?.trim().toLowerCase() ?? ''
  return LANGUAGES.some(({ value }) => value === key) ? key : (QWEN3_LABEL_TO_CODE.get(key) ?? null)
}

export function englishNameOf(code: string): string | undefined {
  return LANGUAGES.find(({ value }) => value === code)?.label
}
