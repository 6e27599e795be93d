import { useQuery } from '@tanstack/react-query'
import { useSyncExternalStore } from 'react'
import { type AIConsentStatus, getAIConsentState, getCachedAIConsentStatus, subscribeAIConsent } from './state'

/** For display only: what sends something asks `ensureAIConsent`. */
export function useAIConsentStatus(): AIConsentStatus {
  const cached = useSyncExternalStore(subscribeAIConsent, getCachedAIConsentStatus)
  const { data } = useQuery({
    queryKey: ['ai-consent', cached],
    queryFn: async () => (await getAIConsentState()).status,
    staleTime: 0,
  })
  return data ?? cached
}
