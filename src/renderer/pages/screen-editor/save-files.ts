/** Copies of what was recorded, in a place of the person's choice. */
import { desktop, logFailure } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import type { ScreenshotItem } from '@renderer/lib/recording/screen-recording-store'
import { minuteClock } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { screenEditorWords } from './words'

/** Resolves with false when the person closed the dialog. */
export async function saveVideo(sessionId: string): Promise<boolean> {
  return (await desktop.recorder.saveLocally(sessionId)).saved
}

export async function saveAllScreenshots(sessionId: string): Promise<boolean> {
  return (await desktop.recorder.saveAllScreenshots(sessionId)).saved
}

export async function saveScreenshot(sessionId: string, shot: ScreenshotItem): Promise<void> {
  const { t } = getT(screenEditorWords)
  try {
    const { filePath } = await desktop.file.showSaveDialog({
      title: t('txEditorSaveScreenshot'),
      defaultPath: `${t('pgScreenshotFileName', { stamp: screenshotStamp(shot, new Date()) })}.png`,
      filters: [{ name: t('txEditorPngImage'), extensions: ['png'] }],
    })
    if (!filePath) return
    await desktop.recorder.saveScreenshotTo(sessionId, shot.id, filePath)
    const show = () => void desktop.file.showItemInFolder(filePath).catch(logFailure('[ScreenEditor] file not shown:'))
    notify('success', t('screenShotSaved'), { body: filePath, action: { label: t('screenShotShow'), onClick: show } })
  } catch (error) {
    console.error('[ScreenEditor] the screenshot was not saved:', error)
    notify('error', t('screenShotSaveFailed'))
  }
}

/** "2026-12-27 - 09.05 - 2m05s": when it was saved, and its time in the recording. */
export function screenshotStamp({ timestamp }: Pick<ScreenshotItem, 'timestamp'>, now: Date): string {
  const [hour, minute] = [now.getHours(), now.getMinutes()].map((part) => String(part).padStart(2, '0'))
  const inRecording = `${minuteClock(timestamp / SECOND).replace(':', 'm')}s`
  return `${now.toISOString().slice(0, 10)} - ${hour}.${minute} - ${inRecording}`
}
