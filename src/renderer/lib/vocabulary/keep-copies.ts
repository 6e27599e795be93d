import { queryClient } from '@renderer/lib/query-client'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { QueryObserver } from '@tanstack/react-query'
import { accountVocabularyQuery } from './account-vocabulary'
import { refreshTermPackWords } from './term-packs'

let stopFollowing = () => {}
onSignOutCleanup(() => stopFollowing())

/** For after each sign-in: the words here may be the last user's. From then on, each return to the window renews them. */
export function keepVocabularyCopies(userId: string): void {
  stopFollowing()
  stopFollowing = new QueryObserver(queryClient, accountVocabularyQuery(userId)).subscribe(() => {})
  refreshTermPackWords()
}
