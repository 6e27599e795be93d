import { useBusyAction } from '@renderer/components/ui/use-busy-action'
import { desktop } from '@renderer/lib/desktop'
import type { MessageKey } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { forgetScreenLiveTranscript } from '@renderer/lib/screen/preview/kept-transcripts'
import { forgetSentFiles } from '@renderer/lib/upload/coordinator/send-recording'
import { useState } from 'react'
import { sessionOfRow } from './stored-session'
import type { screenEditorWords } from './words'

type Problem = MessageKey<typeof screenEditorWords>

/** Cuts the recording down to the chosen part. `trim` resolves with whether that was done. */
export function useTrim() {
  const [problem, setProblem] = useState<Problem | null>(null)
  const [trim, isTrimming] = useBusyAction(async () => {
    const found = await applyTrim()
    setProblem(found)
    return found === null
  })
  return { trim: async () => (await trim()) === true, isTrimming, problem }
}

async function applyTrim(): Promise<Problem | null> {
  const { session, trimRange, setEncodingProgress, setSession, setTrimRange } = useScreenRecordingStore.getState()
  if (!session || !trimRange) return null
  const { sessionId } = session
  setEncodingProgress(0)
  const stopListening = desktop.recorder.onEncodingProgress((percent, id) => {
    if (id === useScreenRecordingStore.getState().session?.sessionId) setEncodingProgress(percent)
  })
  try {
    // Its parts are read from the file as they are sent.
    if (!(await forgetSentFiles(sessionId))) return 'screenTrimSending'
    const { mp4Path, duration } = await desktop.recorder.trimVideo(sessionId, trimRange.start, trimRange.end)
    // What was said and shown has moved, or is gone.
    forgetScreenLiveTranscript(sessionId)
    const row = await desktop.recorder.getSession(sessionId)
    const screenshots = row ? (sessionOfRow(row)?.screenshots ?? []) : []
    // The person has left the editor meanwhile, and the page may have another recording open.
    if (useScreenRecordingStore.getState().session?.sessionId !== sessionId) return null
    setSession({ ...session, mp4Path, duration, screenshots })
    setTrimRange(null)
    return null
  } catch (error) {
    console.error('[ScreenEditor] Trim failed:', error)
    return 'screenTrimFailed'
  } finally {
    stopListening()
  }
}
