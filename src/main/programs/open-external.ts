import { getShell } from '@main/shell'
import { createLogger } from '@node/log'
import { errorMessage } from '@shared/errors'

const log = createLogger('open-external')

type OpenOutcome = 'opened' | 'refused-unparsable' | 'refused-local-file' | 'failed'

/** Links also come from texts that a model wrote, and other schemes can start programs. */
const SAFE_SCHEMES = ['http:', 'https:', 'mailto:', 'tel:', 'ms-windows-store:']

/** Opens a link in the person's own browser or mail program. Never throws. */
export async function openExternalSafely(link: string): Promise<OpenOutcome> {
  const url = URL.parse(link)
  if (!url) {
    log.warn('Not opening an unparsable link:', `${link.length} characters`)
    return 'refused-unparsable'
  }
  // Path and query may carry secrets, so the log gets neither.
  const described = url.host ? `${url.protocol}//${url.host}` : url.protocol
  if (url.protocol === 'file:') {
    log.warn('Not opening a local file from a window-open:', described)
    return 'refused-local-file'
  }
  if (!SAFE_SCHEMES.includes(url.protocol)) {
    log.warn('Not opening a link of this kind:', described)
    return 'failed'
  }
  try {
    await getShell().outside.openUrl(url.href)
    return 'opened'
  } catch (error) {
    log.warn('The system could not open', described, errorMessage(error))
    return 'failed'
  }
}
