import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { AppError, errorCode } from '@shared/errors'
import type { SessionData } from '@shared/recordings/screen-session'
import type { ScreenRecorder } from './recorder/types'
import { screenWords } from './words'

interface FinalizeScreenOptions {
  /** The recorder has stopped; the file is yet to be finished. */
  onRecorderStopped?(sessionId: string | null): void
}

/**
 * Makes one file that plays and seeks of a recording, also of one that has ended by itself. Rejects with a text for the
 * person; what was recorded then stays on disk.
 */
export async function finalizeScreenRecording(
  recorder: ScreenRecorder,
  { onRecorderStopped }: FinalizeScreenOptions = {},
): Promise<SessionData> {
  await recorder.stop()
  const sessionId = recorder.getSessionId()
  onRecorderStopped?.(sessionId)
  const { t } = getT(screenWords)
  if (!sessionId) throw new AppError('nothing-recorded', t('screenRecNothingRecorded'))
  try {
    await desktop.recorder.stopRecording(sessionId)
    if (recorder.isNativeVideo()) await desktop.recorder.stopVideoCapture(sessionId)
    else if (recorder.isCanvasVideoMux()) await desktop.recorder.muxCanvasVideo(sessionId)
    return await desktop.recorder.convertToMp4(sessionId)
  } catch (error) {
    if (errorCode(error) === 'NOT_FOUND') throw new AppError('nothing-recorded', t('screenRecNothingRecorded'))
    console.error('[ScreenRecorder] could not finish the recording:', error)
    throw new AppError('not-finished', t('screenRecProcessFailed'), { cause: error })
  }
}
