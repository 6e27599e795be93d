/**
 * An open recording gets its cloud id as soon as its text is in the account. For the person it is the same page: what was
 * read stays until it is read again, and what began under the earlier id ends under the present one.
 */
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { localChatIdOf } from '@shared/recordings/transcript-chat-id'

const present = new Map<string, string>()

onSignOutCleanup(() => present.clear())

/** For work that goes on while the recording is open, and then stores something of it. */
export function presentIdOf(id: string): string {
  return present.get(id) ?? id
}

export function carryOver(from: string, to: string): void {
  present.set(from, to)
  const userId = getCurrentUserId()
  const renamed = new Map<unknown, string>([
    [from, to],
    [localChatIdOf(from, userId), localChatIdOf(to, userId)],
  ])
  for (const { queryKey, state } of queryClient.getQueryCache().findAll()) {
    // The detail has another shape there.
    if (queryKey[0] === queryKeys.transcriptDetails[0] || !queryKey.some((part) => renamed.has(part))) continue
    const key = queryKey.map((part) => renamed.get(part) ?? part)
    // Old enough to be read again at once.
    if (state.data !== undefined && queryClient.getQueryData(key) === undefined)
      queryClient.setQueryData(key, state.data, { updatedAt: 1 })
  }
}
