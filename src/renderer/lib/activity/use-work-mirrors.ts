import { followModelDownloads } from '@renderer/lib/local-mode/model-downloads'
import { followTranscriptions, loadTranscriptions } from '@renderer/lib/local-mode/transcriptions'
import { followPostProcessing, loadPostProcessing } from '@renderer/lib/post-processing/store'
import { initSyncQueueListener } from '@renderer/lib/sync/queue-store'
import { resumeUploads } from '@renderer/lib/upload/coordinator/start'
import { resumeFollowing } from '@renderer/lib/upload/follow-transcription'
import { followUploads } from '@renderer/lib/upload/store'
import { useEffect } from 'react'
import { followDismissals } from './dismissed-store'

/** Keeps this page's stores of running work current, and fills them for each user who signs in. */
export function useWorkMirrors(userId: string | null): void {
  useEffect(followModelDownloads, [])
  useEffect(followPostProcessing, [])
  useEffect(followTranscriptions, [])
  useEffect(followUploads, [])
  useEffect(() => followDismissals(userId), [userId])
  useEffect(() => {
    if (!userId) return
    void initSyncQueueListener()
    void loadPostProcessing(userId)
    void loadTranscriptions()
    void resumeUploads()
    resumeFollowing()
  }, [userId])
}
