/** A row of a picker of spoken languages. */
export interface LanguageOption {
  /** The transcription provider's code; empty for automatic detection. */
  value: string
  /** The English name in every UI language: prompts and reverse lookups rely on it. */
  label: string
}

/**
 * The flag code is stored and not worked out from `value`, as the two often differ: `ja` goes with
 * `jp`, `sv` with `se`, `uk` with `ua`.
 */
interface KnownLanguage extends LanguageOption {
  /** The country whose flag represents it. */
  country: string
}

/**
 * Each `value` stands here once, in lower case. There is no row for automatic detection, whose
 * empty `value` a picker has to add itself. `readonly` guards the list against adding and sorting,
 * but not the fields of a row. Plain `en` carries the flag `us`, the same as `en_us` below.
 */
export const BASE_LANGUAGES: readonly KnownLanguage[] = [
  { value: 'en', label: 'English', country: 'us' },
  { value: 'es', label: 'Spanish', country: 'es' },
  { value: 'fr', label: 'French', country: 'fr' },
  { value: 'de', label: 'German', country: 'de' },
  { value: 'it', label: 'Italian', country: 'it' },
  { value: 'pt', label: 'Portuguese', country: 'pt' },
  { value: 'ru', label: 'Russian', country: 'ru' },
  { value: 'ja', label: 'Japanese', country: 'jp' },
  { value: 'zh', label: 'Chinese', country: 'cn' },
  { value: 'ko', label: 'Korean', country: 'kr' },
  { value: 'ar', label: 'Arabic', country: 'sa' },
  { value: 'hi', label: 'Hindi', country: 'in' },
  { value: 'nl', label: 'Dutch', country: 'nl' },
  { value: 'pl', label: 'Polish', country: 'pl' },
  { value: 'tr', label: 'Turkish', country: 'tr' },
  { value: 'sv', label: 'Swedish', country: 'se' },
  { value: 'no', label: 'Norwegian', country: 'no' },
  { value: 'da', label: 'Danish', country: 'dk' },
  { value: 'fi', label: 'Finnish', country: 'fi' },
  { value: 'cs', label: 'Czech', country: 'cz' },
  { value: 'hu', label: 'Hungarian', country: 'hu' },
  { value: 'ro', label: 'Romanian', country: 'ro' },
  { value: 'bg', label: 'Bulgarian', country: 'bg' },
  { value: 'hr', label: 'Croatian', country: 'hr' },
  { value: 'sk', label: 'Slovak', country: 'sk' },
  { value: 'sl', label: 'Slovenian', country: 'si' },
  { value: 'el', label: 'Greek', country: 'gr' },
  { value: 'uk', label: 'Ukrainian', country: 'ua' },
  { value: 'vi', label: 'Vietnamese', country: 'vn' },
  { value: 'th', label: 'Thai', country: 'th' },
  { value: 'id', label: 'Indonesian', country: 'id' },
  { value: 'ms', label: 'Malay', country: 'my' },
  { value: 'he', label: 'Hebrew', country: 'il' },
  { value: 'fa', label: 'Persian', country: 'ir' },
]

/**
 * Kept apart from the base list, where English has one row. The part after the underscore belongs
 * to the language code and is no country code: `en_uk` has the flag `gb`, while a bare `uk` is
 * Ukrainian in the base list. So neither field can be cut out of the other.
 */
export const ENGLISH_VARIANTS: readonly KnownLanguage[] = [
  { value: 'en_us', label: 'English (US)', country: 'us' },
  { value: 'en_uk', label: 'English (UK)', country: 'gb' },
  { value: 'en_au', label: 'English (Australia)', country: 'au' },
]
