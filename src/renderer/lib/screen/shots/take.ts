import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { tellSentenceOutside } from '@renderer/lib/notify/outside'
import { type ScreenshotItem, useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { ShotRecorder } from '../recorder/types'
import { screenWords } from '../words'
import { makeThumbnail } from './thumbnail'

/** Shows a saved screenshot wherever the recording lists its own. */
export type AddShot = (screenshot: ScreenshotItem, dataUrl: string) => unknown

/** For the camera button and the floating card. Returns the picture, or null when there was none to take. */
export async function captureAndSaveScreenshot(recorder: ShotRecorder): Promise<string | null> {
  const picture = await recorder.captureScreenshot()
  if (!picture) return null
  const { dataUrl } = picture
  try {
    const saved = await desktop.recorder.saveScreenshot(recorder.getSessionId() ?? '', picture)
    await addWithThumbnail({ ...saved, dataUrl }, dataUrl)
  } catch (error) {
    console.error('[ScreenRecordingTab] Screenshot was not saved:', error)
    const text = getT(screenWords).t('screenShotNotSaved')
    notify('error', text)
    tellSentenceOutside(text)
  }
  return dataUrl
}

/** Returns false when it failed, and true also when the recording has ended meanwhile. */
export async function takeAutoShot(
  recorder: ShotRecorder,
  sessionId: string,
  isCurrent: () => boolean,
  add: AddShot = addWithThumbnail,
): Promise<boolean> {
  let reason = ''
  const picture = await recorder.captureScreenshot({
    onError: (message) => {
      reason = message
    },
  })
  if (!picture) {
    console.warn('[auto-screenshots] capture failed:', reason)
    return false
  }
  if (!isCurrent()) return true
  try {
    const saved = await desktop.recorder.saveScreenshot(sessionId, { ...picture, auto: true })
    if (saved) await add({ ...saved, auto: true }, picture.dataUrl)
    return Boolean(saved)
  } catch (error) {
    console.warn('[auto-screenshots] screenshot was not saved:', error)
    return false
  }
}

/** The screenshot is listed at once. The thumbnail may come after the recording has ended, or never. */
async function addWithThumbnail(screenshot: ScreenshotItem, dataUrl: string): Promise<void> {
  const { addScreenshot, updateScreenshot } = useScreenRecordingStore.getState()
  addScreenshot(screenshot)
  const thumbUrl = await makeThumbnail(dataUrl).catch(() => undefined)
  updateScreenshot(screenshot.id, { thumbUrl })
}
