import { createLogger } from '@node/log'
import type { ShellPage } from '@shell/api'

const log = createLogger('Files')

/** The name under which the page takes the file. Without one it reads the bytes over the bridge. */
export function giveFile(page: ShellPage, path: string): Promise<string | undefined> {
  return page.giveFile(path).catch((error: unknown) => {
    log.warn('the browser did not open a file; its page reads it over the bridge:', error)
    return undefined
  })
}
