import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { listTranscripts } from '../cloud/transcripts'
import { desktop } from '../desktop'
import { getCurrentUserId } from '../session/current-user'

export const TRANSCRIPTS_KEY = ['transcripts']

export function useTranscripts() {
  return useQuery({ queryKey: TRANSCRIPTS_KEY, queryFn: readAndKeepCloudList, staleTime: 2 * MINUTE })
}

/** The cloud's list. A copy stays on this computer for the next start. */
export async function readAndKeepCloudList() {
  const userId = getCurrentUserId()
  const { transcripts } = await listTranscripts()
  if (getCurrentUserId() === userId) desktop.cache.setTranscripts(transcripts).catch(() => {})
  return transcripts
}
