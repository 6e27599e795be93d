import { queryClient } from '@renderer/lib/query-client'
import { accountVocabularyQueryKey, syncAccountVocabulary } from './account-vocabulary'
import { refreshTermPackWords } from './term-packs'

/** For after each sign-in: the words on this computer may be the last user's, or changed on another computer. */
export function renewVocabularyCopies(userId: string): void {
  void queryClient.prefetchQuery({ queryKey: accountVocabularyQueryKey(userId), queryFn: syncAccountVocabulary })
  refreshTermPackWords()
}
