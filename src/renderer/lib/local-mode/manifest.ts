import { desktop, isUnserved } from '@renderer/lib/desktop'
import type { OfflineModelManifest } from '@shared/models/catalogue'
import { queryOptions, useQuery } from '@tanstack/react-query'

export const manifestQuery = queryOptions({
  queryKey: ['model-manifest'],
  queryFn: () => desktop.offline.models.refreshManifest(),
  retry: false,
})

interface ManifestView {
  /** The last one that was fetched. */
  manifest: OfflineModelManifest | null
  loading: boolean
  error: string | null
  refresh(): void
}

/** The catalogue of the models that can be downloaded. */
export function useModelManifest({ enabled = true } = {}): ManifestView {
  const { data = null, isFetching, error, refetch } = useQuery({ ...manifestQuery, enabled })
  return {
    manifest: data,
    loading: isFetching,
    error: error && !isUnserved(error) ? error.message || 'failed to fetch manifest' : null,
    refresh: () => void refetch(),
  }
}
