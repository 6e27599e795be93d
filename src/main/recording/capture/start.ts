import { displayMedia } from '@bridge/namespaces/audio'
import { captureSupport } from '@bridge/namespaces/recorder'
import { mediaAccess } from '@bridge/namespaces/system'
import * as schemas from '@bridge/schemas/capture'
import { combineStops, type Stop } from '@main/lifecycle'
import { serve } from '@main/serve'
import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import type { Unsubscribe } from '@shared/events'
import type { CaptureSource, ShellPage } from '@shell/api'
import * as z from 'zod'
import { recordAudioHealthEvent } from './audio-health'
import { type MediaAccessApi, mediaAccessStatus, openPrivacySettings, requestMicrophoneAccess } from './media-access'
import { type NoticedMeeting, resolveMeetingSource } from './meeting-screen-source'
import { listSourcesWithThumbnails } from './sources'
import { systemMediaAccess } from './system-media-access'

const log = createLogger('DisplayMedia')

interface DisplayMediaGrantDeps {
  getSources(options: { withWindows: boolean }): Promise<CaptureSource[]>
  /** What the asking page has prepared. */
  getPendingSourceId(): string | undefined
}

/** Permissions, the answer to display capture requests, and the pages' reports of failing sound. */
export function startCapture({ getMeetings = () => [] }: { getMeetings?(): NoticedMeeting[] } = {}): Stop {
  // One for each page: two windows that prepare at once must not get each other's source.
  const preparedIds = new WeakMap<ShellPage, string>()
  const handlers = new WeakMap<ShellPage, Unsubscribe>()
  const { app, windows, capture } = getShell()

  function handleDisplayMediaRequest(page: ShellPage, label?: string): void {
    handlers.get(page)?.()
    const stop = page.handleScreenCapture(({ hasSound }) => {
      // A window would come without the sound.
      const getPendingSourceId = () => (hasSound ? undefined : preparedIds.get(page))
      return grantDisplayMedia({ getSources: (options) => capture.listSources(options), getPendingSourceId }, label)
    })
    handlers.set(page, stop)
  }

  /** In place of a window or screen that has gone, a request would be given a screen that nobody has chosen to record. */
  async function prepareCapture(page: ShellPage, sourceId: string, displayId: string): Promise<boolean> {
    // Without a list the request itself is refused, which tells the page why.
    const sources = await capture.listSources({ withWindows: sourceId.startsWith('window:') }).catch(() => null)
    // The ids of screens count them, so they change when one is unplugged.
    const source = sources?.find((each) => (displayId ? each.displayId === displayId : each.id === sourceId))
    if (sources && !source) return false
    preparedIds.set(page, source?.id ?? sourceId)
    return true
  }

  return combineStops(
    windows.on('created', ({ page }) => {
      if (page.hasBridge) handleDisplayMediaRequest(page)
    }),
    serveCapturePermissions(systemMediaAccess(app.platform)),
    serve(displayMedia, {
      restoreDisplayMediaHandler: (page) => handleDisplayMediaRequest(page, 'Restored handler - granting source'),
    }),
    serve(captureSupport, {
      getSources: listSourcesWithThumbnails,
      resolveMeetingSource: () => resolveMeetingSource(getMeetings()),
      prepareCapture: { args: [z.string(), z.string()], run: prepareCapture },
      reportAudioHealthEvent: {
        args: [schemas.audioHealthEvent],
        run: (_, event) => recordAudioHealthEvent(event),
        refuse: () => false,
      },
    }),
  )
}

function serveCapturePermissions(api: MediaAccessApi): Unsubscribe {
  const { app, outside } = getShell()
  return serve(mediaAccess, {
    checkMediaAccess: { args: [schemas.mediaKind], run: (_, kind) => mediaAccessStatus(app.platform, kind, api) },
    requestMediaAccess: () => requestMicrophoneAccess(app.platform, api),
    openPrivacySettings: {
      args: [schemas.mediaKind],
      run: (_, pane) => openPrivacySettings(app.platform, pane, api, (url) => outside.openUrl(url)),
    },
  })
}

/** The source for a page's request: the prepared one, else the first screen. Null denies the request. Never rejects. */
export async function grantDisplayMedia(
  { getSources, getPendingSourceId }: DisplayMediaGrantDeps,
  label = 'Granting source',
): Promise<CaptureSource | null> {
  try {
    const preparedId = getPendingSourceId()
    const isScreen = ({ id }: CaptureSource) => id.startsWith('screen:')
    const sources = await getSources({ withWindows: preparedId?.startsWith('window:') ?? false })
    const source = sources.find(({ id }) => id === preparedId) ?? sources.find(isScreen) ?? sources[0]
    if (source) log.info(`${label} ${source.id}, audio: loopback`)
    else log.warn('No screen or window source available; denying the request')
    return source ?? null
  } catch (error) {
    log.warn('Could not list capture sources; denying the request:', error)
    return null
  }
}
