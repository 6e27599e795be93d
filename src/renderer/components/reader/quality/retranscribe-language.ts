import { LANGUAGES } from '@renderer/components/language/languages'

/** The person's own language when the transcript is in another one, else "". */
export function defaultRetranscribeLanguage(
  preferred: string | null | undefined,
  detected: string | null | undefined,
): string {
  const isKnown = preferred !== 'auto' && LANGUAGES.some(({ value }) => value !== '' && value === preferred)
  return preferred && isKnown && baseOf(preferred) !== baseOf(detected) ? preferred : ''
}

/** Whether nothing else of the person's is in this language. Then it may have been taken wrongly. */
export function isUnusualLanguage(detected: string, known: readonly (string | null | undefined)[]): boolean {
  return !known.some((language) => baseOf(language) === baseOf(detected))
}

/** `en_uk` is `en`. */
function baseOf(code: string | null | undefined): string {
  return code?.toLowerCase().split(/[-_]/)[0] ?? ''
}
