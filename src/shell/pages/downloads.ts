import { rmSync } from 'node:fs'
import { copyFile, rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import type { DevToolsSession } from '@node/browser/devtools'
import { type Deferred, deferred } from '@shared/deferred'
import { errorMessage } from '@shared/errors'
import type { MainText } from '@shared/main-strings'
import type { ShellDialogs } from '../api'

interface DownloadPlaces {
  /** Holds a download until the person has said where it goes. */
  waitingFolder: string
  suggestedFolder: string
}

/** Asks where each download of a page goes, as a desktop application does, while the browser is fetching it. */
export function handleDownloads(
  browser: DevToolsSession,
  dialogs: ShellDialogs,
  text: MainText,
  places: DownloadPlaces,
): void {
  const running = new Map<string, Deferred<boolean>>()
  rmSync(places.waitingFolder, { recursive: true, force: true, maxRetries: 3 })
  browser.post('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: places.waitingFolder,
    eventsEnabled: true,
  })

  async function save(guid: string, name: string, isComplete: Promise<boolean>): Promise<void> {
    const extension = extname(name).slice(1)
    const target = await dialogs.showSaveDialog({
      title: name,
      defaultPath: join(places.suggestedFolder, name),
      filters: extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : [],
    })
    if (!target) return browser.post('Browser.cancelDownload', { guid })
    if (!(await isComplete)) throw new Error('The download broke off.')
    await copyFile(join(places.waitingFolder, guid), target)
  }

  browser.on('Browser.downloadWillBegin', async ({ guid, suggestedFilename }) => {
    const name = basename(suggestedFilename)
    const end = deferred<boolean>()
    running.set(guid, end)
    await save(guid, name, end.promise).catch((error) => {
      return dialogs.showMessageBox({
        type: 'error',
        title: name,
        message: text('downloadNotSaved', { name }),
        detail: errorMessage(error),
        buttons: [text('dialogClose')],
      })
    })
    await end.promise
    running.delete(guid)
    await rm(join(places.waitingFolder, guid), { force: true }).catch(() => {})
  })
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state !== 'inProgress') running.get(guid)?.resolve(state === 'completed')
  })
}
