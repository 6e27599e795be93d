import { useAuthStore } from '@renderer/stores/auth'
import { followPostProcessing } from '@renderer/stores/post-processing'
import { useThemeStore } from '@renderer/stores/theme'
import { followTranscriptions } from '@renderer/stores/transcriptions'
import { loadUploads } from '@renderer/stores/uploads'
import { useEffect } from 'react'
import { Toaster } from 'sonner'

/** Mounted once in the main window: the toasts, and what keeps the mirrors of running work current. */
export function ActivityHosts() {
  const userId = useAuthStore((auth) => auth.user?.id)
  useEffect(followPostProcessing, [])
  useEffect(followTranscriptions, [])
  useEffect(() => {
    if (userId) void loadUploads()
  }, [userId])

  return <Toaster theme={useThemeStore((theme) => theme.resolvedTheme)} />
}
