import { getT, SOURCE_LANGUAGE } from '@renderer/lib/i18n'
import { defineWords } from '@renderer/lib/i18n/define'
import { FAILURE_SENTENCES } from '@shared/failure-sentences'
import { findMessage } from '@shared/messages/find-message'

export const failureWords = defineWords('failures', FAILURE_SENTENCES)

/** For what the main process and the cloud service say of a failure, in English. Any other text stays as it is. */
export function inOwnLanguage(text: string): string {
  const { lang, t } = getT(failureWords)
  const found = lang === SOURCE_LANGUAGE ? null : findMessage(text, FAILURE_SENTENCES)
  return found ? t(found.key, found.values) : text
}

/** The sentence that some failures bring for the person. Null for a text that was written for the log. */
export function sentenceIn(text: string): string | null {
  return /^[A-Z].*\.$/.test(text) ? inOwnLanguage(text) : null
}
