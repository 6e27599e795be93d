import { desktop } from '@renderer/lib/desktop'
import { useStartScreenStore } from '@renderer/meeting/start/start-screen-store'
import { useEffect } from 'react'

/** A start works without it, only later. */
const ignore = () => {}

/** Has the live model loaded while the person is still on the start screen. */
export function useLocalEnginePrewarm(sttModelId: string | null): void {
  useEffect(() => {
    if (!sttModelId) return
    const { streaming } = desktop.offline
    const prewarm = () => void streaming.prewarm({ sttModelId }).catch(ignore)
    prewarm()
    window.addEventListener('focus', prewarm)
    return () => {
      window.removeEventListener('focus', prewarm)
      // The screen also goes when the meeting takes its place, and that meeting is about to use the model.
      if (!useStartScreenStore.getState().isStarting) streaming.cancelPrewarm().catch(ignore)
    }
  }, [sttModelId])
}
