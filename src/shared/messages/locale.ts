export type Direction = 'ltr' | 'rtl'

export function directionOf(language: string): Direction {
  return language === 'ar' ? 'rtl' : 'ltr'
}

/** The given tag when the platform's formatters take it, else English. */
export function safeLocale(locale: string | undefined): string {
  try {
    return Intl.getCanonicalLocales(locale)[0] ?? 'en'
  } catch {
    return 'en'
  }
}
