/** Whether the account keeps voices that were met in person. */

import { IN_PERSON_OFF, type InPersonStatus } from '@bridge/namespaces/offline/voice-in-person'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'

async function readStatus(): Promise<InPersonStatus> {
  const status = await desktop.offline.voice.inPerson.status().catch(logFailure('[MetInPerson] status not read:'))
  return status ?? IN_PERSON_OFF
}

/** `status` is undefined until there is an answer, of each card anew. */
export function useInPersonStatus() {
  const userId = useAuthStore((state) => state.user?.id)
  const { data, refetch } = useQuery({
    queryKey: ['in-person-status', userId],
    queryFn: readStatus,
    staleTime: 0,
    gcTime: 0,
  })
  return { status: data, checkAgain: () => void refetch() }
}

/** Whether to offer the card at all. The last answer of the service stands while it is out of reach. */
export function useInPersonEnabled(): boolean {
  const userId = useAuthStore((state) => state.user?.id)
  const { data = false } = useQuery({
    queryKey: ['in-person-enabled', userId],
    async queryFn() {
      const { checked, enabled } = await readStatus()
      if (!checked) throw new Error('The service was not reached')
      return enabled
    },
    enabled: userId !== undefined,
    staleTime: 5 * MINUTE,
    gcTime: Number.POSITIVE_INFINITY,
    retry: false,
  })
  return data
}
