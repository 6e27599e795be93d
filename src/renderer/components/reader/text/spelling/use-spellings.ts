import type { Spellings } from '@bridge/namespaces/offline/spelling'
import { desktop, isUnserved } from '@renderer/lib/desktop'
import type { MessageKey } from '@renderer/lib/i18n'
import { queryKeys } from '@renderer/lib/query-keys'
import type { StagingId } from '@shared/ids'
import type { IpcResult } from '@shared/results'
import { SECOND } from '@shared/time/durations'
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import type { spellingWords } from './words'

const NOTHING: Spellings = { suggestions: [], autoApplied: [], busy: false }
const BUSY_INTERVAL_MS = 5 * SECOND

export interface SpellingsView extends Spellings {
  /** Why the last change was not made. */
  problem: MessageKey<typeof spellingWords> | null
  /** Everywhere, or only in one place. */
  accept(pick: { key: string } | { ids: string[] }): Promise<void>
  dismiss(key: string): Promise<void>
  undoApplied(): Promise<void>
}

export function useSpellings(id: string, clientStagingId: StagingId): SpellingsView {
  const queries = useQueryClient()
  const queryKey = queryKeys.spellings(id)
  const { queue } = desktop.offline
  const [problem, setProblem] = useState<SpellingsView['problem']>(null)
  const { data = NOTHING } = useQuery({
    queryKey,
    queryFn: async () => {
      const reply = await queue.spellingSuggestions({ clientStagingId })
      if (!reply.ok && reply.code !== 'NOT_LOCAL') console.warn('[spelling] no suggestions:', reply.error)
      return reply.ok ? reply : NOTHING
    },
    retry: (_count, error) => !isUnserved(error),
    // Nothing tells when the work on the transcript has ended.
    refetchInterval: ({ state }) => (state.data?.busy ? BUSY_INTERVAL_MS : false),
  })

  async function change(request: Promise<IpcResult<unknown, string>>) {
    setProblem(null)
    const reply = await request.catch((error: unknown) => ({ ok: false as const, code: 'REJECTED', error }))
    if (!reply.ok) {
      console.warn('[spelling] not changed:', reply.error)
      setProblem(reply.code === 'BUSY' ? 'readerSpellingBusy' : 'readerSpellingFailed')
    }
    await queries.invalidateQueries({ queryKey })
  }

  return {
    ...data,
    problem,
    accept: (pick) => change(queue.acceptSpellingSuggestions({ clientStagingId, ...pick })),
    dismiss: (key) => change(queue.dismissSpellingSuggestion({ clientStagingId, key })),
    undoApplied: () => change(queue.undoAutoSpellings({ clientStagingId })),
  }
}
