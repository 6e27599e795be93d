import { launchValues } from '@renderer/lib/desktop'
import { uiLanguageFromTag } from './languages'

/** The first of the system's languages that we ship. `navigator.language` is the browser's own, not the system's. */
export function readSystemLanguage(): string | undefined {
  return launchValues.systemLanguages.find((tag) => uiLanguageFromTag(tag) !== null)
}
