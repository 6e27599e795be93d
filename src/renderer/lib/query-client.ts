import { MINUTE } from '@shared/time/durations'
import { focusManager, QueryClient } from '@tanstack/react-query'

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

/** A window can lose the focus and stay in sight: it stands beside the browser in which a calendar is connected. */
focusManager.setEventListener((onFocus) => {
  const listener = () => onFocus()
  const events = ['focus', 'visibilitychange'] as const
  for (const event of events) window.addEventListener(event, listener)
  return () => {
    for (const event of events) window.removeEventListener(event, listener)
  }
})
