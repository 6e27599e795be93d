import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { addToAccountDictionary, refreshLocalDictionaryCopy } from '@renderer/lib/vocabulary/account-vocabulary'
import { dictionaryWords } from './words'

const MESSAGES = {
  added: ['success', 'v2FixAddedToDictionary'],
  already: ['info', 'v2DictAlreadyIn'],
  full: ['error', 'v2FixDictionaryFull'],
  tooLong: ['error', 'v2FixDictionaryTooLong'],
} as const

/**
 * Adds the term to the account's dictionary and says what came of it. False when the service could not be asked.
 * `isAddedByFix`: correcting the transcript has just added it, so that finding it there is no news.
 */
export async function addTermAndTell(term: string, { isAddedByFix = false } = {}): Promise<boolean> {
  const { t } = getT(dictionaryWords)
  try {
    let outcome = await addToAccountDictionary(term)
    if (outcome === 'already' && isAddedByFix) {
      await refreshLocalDictionaryCopy()
      outcome = 'added'
    }
    const [intent, message] = MESSAGES[outcome]
    notify(intent, t(message, { term }))
    return true
  } catch (error) {
    console.warn('[add-to-dictionary] dictionary not updated:', error)
    notify('error', t('v2DictAddFailed', { term }))
    return false
  }
}
