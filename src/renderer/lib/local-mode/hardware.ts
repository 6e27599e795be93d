import { desktop, isUnserved } from '@renderer/lib/desktop'
import type { HardwareProfile } from '@shared/models/hardware'
import { queryOptions, useQuery } from '@tanstack/react-query'

export const hardwareQuery = queryOptions({
  queryKey: ['hardware-profile'],
  queryFn: () => desktop.offline.hardware.detect(),
  staleTime: Number.POSITIVE_INFINITY,
  retry: false,
})

interface HardwareView {
  profile: HardwareProfile | null
  loading: boolean
  error: string | null
}

/** The detection starts programs, so what is always on screen enables it only once it needs the answer. */
export function useHardwareProfile({ enabled = true } = {}): HardwareView {
  const { data = null, isLoading, error } = useQuery({ ...hardwareQuery, enabled })
  return { profile: data, loading: isLoading, error: error && !isUnserved(error) ? error.message : null }
}
