/** A page may publish a tag that looks right and that the formatters still refuse. */
export function usableLocale(locale: string): string {
  try {
    return new Intl.Locale(locale).toString()
  } catch {
    return 'en'
  }
}
