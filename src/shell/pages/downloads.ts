/*
 * Lets the browser fetch each download into a waiting folder under its id while the person is
 * choosing a place. Two things must come together before the file is copied out: a chosen target,
 * and the progress event that settles the download's promise. The waiting copy is removed only at
 * the end, so a failed save can be tried again elsewhere.
 */
import { rmSync } from 'node:fs'
import { copyFile, rm } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import type { DevToolsSession } from '@node/browser/devtools'
import { renameWithRetry } from '@node/rename-with-retry'
import { type Deferred, deferred } from '@shared/deferred'
import { errorMessage, isDiskFull } from '@shared/errors'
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
  // Clears what an earlier run left behind, before the browser is told to write here.
  rmSync(places.waitingFolder, { recursive: true, force: true, maxRetries: 3 })
  browser.post('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: places.waitingFolder,
    eventsEnabled: true,
  })

  const tellNotSaved = (name: string, detail: string) =>
    dialogs.showMessageBox({
      type: 'error',
      title: name,
      message: text('downloadNotSaved', { name }),
      detail,
      buttons: [text('dialogClose')],
    })

  /** Asks again where it goes when it could not be saved there: nobody has to download it twice. */
  async function save(guid: string, name: string, isComplete: Promise<boolean>): Promise<void> {
    // For report.pdf the extension is pdf and the filter is called PDF; a name without an
    // extension gets no filter.
    const extension = extname(name).slice(1)
    const filters = extension ? [{ name: extension.toUpperCase(), extensions: [extension] }] : []
    let defaultPath = join(places.suggestedFolder, name)
    for (;;) {
      const target = await dialogs.showSaveDialog({ title: name, defaultPath, filters })
      if (!target) return browser.post('Browser.cancelDownload', { guid })
      // Awaited only after the dialog, so the person can choose during the transfer. On later
      // rounds the promise is already settled.
      if (!(await isComplete)) return void (await tellNotSaved(name, text('downloadBrokeOff')))
      try {
        return await copyWhole(join(places.waitingFolder, guid), target)
      } catch (error) {
        console.warn(`[Shell] a download was not saved: ${errorMessage(error)}`)
        const folder = dirname(target)
        await tellNotSaved(name, isDiskFull(error) ? text('diskFullDetail', { folder }) : text('pickerUnwritable'))
        // The next dialog opens at the place that just failed, with the name the person had typed.
        defaultPath = target
      }
    }
  }

  browser.on('Browser.downloadWillBegin', async ({ guid, suggestedFilename }) => {
    const name = basename(suggestedFilename)
    const end = deferred<boolean>()
    // Registered before the first await, so that a progress event finds it however soon it comes.
    running.set(guid, end)
    await save(guid, name, end.promise).catch((error) => console.warn(`[Shell] a download: ${errorMessage(error)}`))
    // A cancelled download returns from saving before the browser is done with it, so the file is
    // removed only after its final state is known.
    await end.promise
    running.delete(guid)
    await rm(join(places.waitingFolder, guid), { force: true }).catch(() => {})
  })
  browser.on('Browser.downloadProgress', ({ guid, state }) => {
    if (state !== 'inProgress') running.get(guid)?.resolve(state === 'completed')
  })
}

/** What the person replaces stays until the new file is whole. */
async function copyWhole(source: string, target: string): Promise<void> {
  // Placed beside the target so that the rename stays on one file system, and named after the
  // download's id so that two downloads do not share a draft.
  const draft = join(dirname(target), `.${basename(source)}.tmp`)
  try {
    await copyFile(source, draft)
    await renameWithRetry(draft, target)
  } catch (error) {
    await rm(draft, { force: true }).catch(() => {})
    throw error
  }
}
