import { updateUserPreferences } from '@renderer/lib/preferences/requests'
import { queryClient } from '@renderer/lib/query-client'
import type { AiProvidersReply } from '@shared/cloud/ai'
import { errorMessage } from '@shared/errors'
import { useQuery } from '@tanstack/react-query'
import { getAiProviders } from './provider-requests'

const AI_SETTINGS_KEY = ['ai-settings']

/** The models that cloud AI has for this account, and the one that writes wherever nobody picks another. */
export function useAiSettings() {
  const { data, error, isPending, refetch } = useQuery({
    queryKey: AI_SETTINGS_KEY,
    queryFn: getAiProviders,
    staleTime: 0,
  })
  return {
    providers: data?.providers ?? [],
    defaultProviderId: data?.defaultProviderId,
    defaultModel: data?.defaultModel,
    loading: isPending,
    error: error && (errorMessage(error) || 'Failed to fetch providers'),
    refresh: () => refetch(),
    updatePrefs,
  }
}

/** Rejects unless the account has taken the choice. */
async function updatePrefs(providerId: string, model: string): Promise<void> {
  await updateUserPreferences({ providerId, model })
  // A read that is still on its way would bring the older choice back.
  await queryClient.cancelQueries({ queryKey: AI_SETTINGS_KEY })
  queryClient.setQueryData<AiProvidersReply>(
    AI_SETTINGS_KEY,
    (settings) => settings && { ...settings, defaultProviderId: providerId, defaultModel: model },
  )
}
