import type { LocalEnrichment } from '@bridge/namespaces/offline/enrichment'
import { desktop } from '@renderer/lib/desktop'
import type { StagingId } from '@shared/ids'
import { useQuery } from '@tanstack/react-query'

/** What the model made of a recording on this computer, beyond the recording's detail. */
export function useLocalEnrichment(stagingId: StagingId | null): LocalEnrichment | null {
  const { data } = useQuery({
    queryKey: ['transcript-local-enrichment-meta', stagingId],
    queryFn: async () => {
      const reply = stagingId && (await desktop.offline.enrichment.get(stagingId))
      return reply?.ok ? reply.row : null
    },
    enabled: stagingId !== null,
    retry: false,
  })
  return data ?? null
}
