import { followDismissals } from '@renderer/stores/dismissed-activity'
import { followModelDownloads } from '@renderer/stores/model-downloads'
import { followPostProcessing, loadPostProcessing } from '@renderer/stores/post-processing'
import { initSyncQueueListener } from '@renderer/stores/sync-queue'
import { followTranscriptions, loadTranscriptions } from '@renderer/stores/transcriptions'
import { followUploads, loadUploads } from '@renderer/stores/uploads'
import { useEffect } from 'react'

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
    void loadUploads()
  }, [userId])
}
