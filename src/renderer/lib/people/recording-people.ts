import { useAuthStore } from '@renderer/lib/account/auth-store'
import { readJsonWithLimit } from '@renderer/lib/cloud/client'
import { apiPath } from '@renderer/lib/cloud/path'
import type { RecordingPerson } from '@shared/cloud/people'
import { isNonEmptyText, isRecord } from '@shared/json'
import { copiesOf } from '@shared/recordings/copies'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'

/** The invited people of a recording in the cloud. None when they cannot be read. */
export function useRecordingPeople(transcriptId: string | null, enabled = true): RecordingPerson[] {
  const userId = useAuthStore((state) => state.user?.id ?? null)
  const id = (transcriptId && copiesOf({ id: transcriptId }).inAccount) || ''
  const { data = [] } = useQuery({
    queryKey: ['people', userId, 'in-recording', id],
    queryFn: () => readRecordingPeople(id),
    enabled: enabled && id !== '' && userId !== null,
    staleTime: MINUTE,
    retry: false,
  })
  return data
}

export async function readRecordingPeople(transcriptId: string): Promise<RecordingPerson[]> {
  try {
    const { people } = await readJsonWithLimit<{ people?: unknown }>(apiPath`/people/in-recording/${transcriptId}`)
    return Array.isArray(people) ? people.filter(isRecord).flatMap(personOf) : []
  } catch (error) {
    console.warn('[People] recording people unavailable:', error)
    return []
  }
}

function personOf({ name, email }: Record<string, unknown>): RecordingPerson[] {
  return isNonEmptyText(email) ? [{ name: isNonEmptyText(name) ? name : null, email }] : []
}
