/** The text in screenshots, which the main process reads where the system can. */
import type { ScreenshotTexts, SlideHits } from '@bridge/namespaces/screenshot-text'
import { answerOf, desktop } from '@renderer/lib/desktop'
import type { CloudScreenshot } from '@shared/cloud/transcripts'

const NO_TEXTS: ScreenshotTexts = { engine: 'unavailable', items: [] }

type LinkedScreenshot = Pick<CloudScreenshot, 'id' | 'timestamp' | 'presignedUrl'>

/** Has the screenshots of a recording in the cloud read. Give it all of them: text of any other is forgotten. */
export function registerScreenshotText(
  transcriptId: string,
  mediaIds: string[],
  screenshots: readonly LinkedScreenshot[],
): Promise<ScreenshotTexts> {
  const shots = screenshots
    .filter(({ id }) => id)
    .map(({ id, timestamp, presignedUrl }) => ({
      id,
      timestamp: Number.isFinite(timestamp) ? timestamp : 0,
      url: presignedUrl?.startsWith('https://') ? presignedUrl : null,
    }))
  const reply = desktop.screenshotText.register({ transcriptId, mediaIds, shots })
  return answerOf(reply, 'Screenshot text failed', NO_TEXTS)
}

export function listScreenshotText(transcriptId: string): Promise<ScreenshotTexts> {
  return answerOf(desktop.screenshotText.list(transcriptId), 'Screenshot text failed', NO_TEXTS)
}

export function searchSlideText(query: string, limit = 5): Promise<SlideHits> {
  return answerOf(desktop.screenshotText.search(query, limit), 'Slide search failed', { hits: [], total: 0 })
}
