import { getT, SOURCE_LANGUAGE, type UiLanguage } from '@renderer/lib/i18n'
import { defineWords } from '@renderer/lib/i18n/define'
import { languageStore } from '@renderer/lib/i18n/runtime'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { findMessage } from '@shared/messages/find-message'

export const failureWords = defineWords('failures', FAILURE_SENTENCES)

/** For what the main process and the cloud service say of a failure, in English. Any other text stays as it is. */
export function inOwnLanguage(text: string): string {
  const { lang, t } = getT(failureWords)
  const found = lang === SOURCE_LANGUAGE ? null : findMessage(text, FAILURE_SENTENCES)
  return found ? t(found.key, found.values) : text
}

/**
 * The sentence that some failures bring for the person. Null for a text that was written for the log, and for one that
 * nobody has translated.
 */
export function sentenceIn(text: string): string | null {
  const { lang } = getT(failureWords)
  if (lang === SOURCE_LANGUAGE) return /^[A-Z].*\.$/.test(text) ? text : null
  const isKnown = findMessage(text, FAILURE_SENTENCES) !== null
  return isKnown || isInterfaceText(text, lang) ? inOwnLanguage(text) : null
}

/** Pages also throw texts of their own, which are in the person's language by then. */
function isInterfaceText(text: string, language: UiLanguage): boolean {
  return Object.values(languageStore.getState().catalogues[language] ?? {}).includes(text)
}
