import { localStore } from '@renderer/lib/local-store'
import { catalogueSources } from '../catalogues'

/** The local-storage key that switches the test languages on with the value "1". */
const TEST_LANGUAGES_KEY = 'quorvel_test_languages'

/** Generated stand-ins that try the layout: `ar` runs right to left, `de` has long words. */
const TEST_LANGUAGES = ['ar', 'de'] as const
export type TestLanguage = (typeof TEST_LANGUAGES)[number]

export function areTestLanguagesEnabled(): boolean {
  return localStore.read(TEST_LANGUAGES_KEY) === '1'
}

/** For the life of this page. A real catalogue is never replaced. */
export function enableTestLanguages(): void {
  for (const language of TEST_LANGUAGES) {
    if (catalogueSources.has(language)) continue
    catalogueSources.set(language, async () => {
      const { generateMessage } = await import('./generate')
      return (english: string) => generateMessage(language, english)
    })
  }
}
