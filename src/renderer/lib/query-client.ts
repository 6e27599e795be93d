import { MINUTE } from '@shared/time/durations'
import { QueryClient } from '@tanstack/react-query'

/** The one query cache of this page. */
export const queryClient = new QueryClient({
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
