import { createLogger } from '@node/log'
import type { CaptureSource } from '@shell/api'

const log = createLogger('DisplayMedia')

interface DisplayMediaGrantDeps {
  getSources(options: { withWindows: boolean }): Promise<CaptureSource[]>
  /** What the asking page has prepared. */
  getPendingSourceId(): string | undefined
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
    if (source) log.info(`${label} "${source.name}" (${source.id}), audio: loopback`)
    else log.warn('No screen or window source available; denying the request')
    return source ?? null
  } catch (error) {
    log.warn('Could not list capture sources; denying the request:', error)
    return null
  }
}
