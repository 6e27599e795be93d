import { useEffect } from 'react'

/** Transcriptions whose page is on screen and says itself how they ended. A toast would cover its buttons. */
const shownJobIds = new Set<string>()

export function useShownJob(jobId: string | null): void {
  useEffect(() => {
    if (!jobId) return
    shownJobIds.add(jobId)
    return () => void shownJobIds.delete(jobId)
  }, [jobId])
}

export function isJobShown(jobId: string): boolean {
  return shownJobIds.has(jobId)
}
