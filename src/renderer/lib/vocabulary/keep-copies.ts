import { queryClient } from '@renderer/lib/query-client'
import { useEffect } from 'react'
import { accountVocabularyQueryKey, syncAccountVocabulary } from './account-vocabulary'
import { refreshTermPackWords } from './term-packs'

/** After each sign-in: the words on this computer may be the last user's, or changed on another computer. */
export function useVocabularyCopies(userId: string | null | undefined): void {
  useEffect(() => {
    if (!userId) return
    void queryClient.prefetchQuery({ queryKey: accountVocabularyQueryKey(userId), queryFn: syncAccountVocabulary })
    refreshTermPackWords()
  }, [userId])
}
