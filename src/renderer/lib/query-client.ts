import { MINUTE } from '@shared/time/durations'
import {
  focusManager,
  type InvalidateOptions,
  type InvalidateQueryFilters,
  type Query,
  QueryClient,
  type QueryKey,
} from '@tanstack/react-query'

class PageQueries extends QueryClient {
  readonly #toBeReadAgain = new Set<Query>()

  /** The library only joins a first read that is under way, which may have looked before the change. */
  override async invalidateQueries<Key extends QueryKey>(
    filters?: InvalidateQueryFilters<Key>,
    options?: InvalidateOptions,
  ): Promise<void> {
    const isJoined = (query: Query) => query.state.fetchStatus === 'fetching' && query.state.data === undefined
    const isJoinedOnPurpose = options?.cancelRefetch === false || filters?.refetchType === 'none'
    const joined = isJoinedOnPurpose ? [] : this.getQueryCache().findAll(filters).filter(isJoined)
    await Promise.all([super.invalidateQueries(filters, options), ...joined.map((query) => this.#readAgain(query))])
  }

  async #readAgain(query: Query): Promise<void> {
    if (this.#toBeReadAgain.has(query)) return
    this.#toBeReadAgain.add(query)
    const only = { predicate: (other: Query) => other === query }
    await query.promise?.catch(() => {})
    this.#toBeReadAgain.delete(query)
    await super.invalidateQueries(only)
  }
}

/** The one query cache of this page. */
export const queryClient = new PageQueries({
  defaultOptions: {
    // Many reads go to the main process or fall back to it, so none waits for the browser to feel online.
    queries: {
      networkMode: 'always',
      staleTime: MINUTE,
      retry: 1,
      refetchOnWindowFocus: false,
      refetchOnReconnect: true,
    },
    mutations: { networkMode: 'always' },
  },
})

/** A window can lose the focus and stay in sight: it stands beside the browser in which a calendar is connected. */
focusManager.setEventListener((onFocus) => {
  const listener = () => onFocus()
  const events = ['focus', 'visibilitychange'] as const
  for (const event of events) window.addEventListener(event, listener)
  return () => {
    for (const event of events) window.removeEventListener(event, listener)
  }
})
