import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { ScreenCaptureSource } from '@shared/recordings/screen-session'
import type { CaptureSource } from '@shell/api'
import { encodePng, pngDataUrl } from './png'

const log = createLogger('CaptureSources')

const LARGEST_THUMBNAIL = { width: 320, height: 180 }

/** A system that does not tell its windows still has screens. */
export function listSourcesOrScreens(): Promise<CaptureSource[]> {
  const { capture } = getShell()
  return capture.listSources().catch((error) => {
    log.warn('No windows:', error)
    return capture.listSources({ withWindows: false })
  })
}

/** Every screen and window that can be recorded, with a picture of what it shows now. */
export async function listSourcesWithThumbnails(): Promise<ScreenCaptureSource[]> {
  const { capture } = getShell()
  const sources = await listSourcesOrScreens()
  const thumbnails = await capture.takeThumbnails(sources, LARGEST_THUMBNAIL).catch((error) => {
    log.warn('No thumbnails:', error)
    return []
  })
  return Promise.all(
    sources.map(async ({ id, name, displayId }, index) => {
      const picture = thumbnails[index]
      const thumbnail = picture ? pngDataUrl(await encodePng(picture)) : ''
      return { id, name, display_id: displayId ?? '', thumbnail }
    }),
  )
}
