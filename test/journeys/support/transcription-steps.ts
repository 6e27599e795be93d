import { join } from 'node:path'
import type { HubTranscribeRequest, QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { Db } from '@main/database/statements'
import { makeReady, READY_MODELS, type ReadyFiles } from '@test/fixtures/ready-models'
import { waitUntil } from '@test/fixtures/wait-until'
import type { Page } from 'playwright-core'
import { onTestFinished } from 'vitest'
import { launchSignedIn, type SignedInOptions } from './launch-app'

/** `launchSignedIn` on a computer that is set up for local work. `db` is the test's own connection to its database. */
export async function launchReady({ models, prepare, ...options }: SignedInOptions & { models?: ReadyFiles } = {}) {
  let db!: Db
  const launched = await launchSignedIn({
    ...options,
    prepare(context) {
      db = openAndMigrate(join(context.userDataDir, DATABASE_FILE_NAME))
      onTestFinished(() => void db.close())
      makeReady(db, context.userDataDir, models)
      return prepare?.(context)
    },
  })
  return { ...launched, db }
}

/** Picks a file as a person would, which lets the page use its path. Returns that path. */
export async function pickFile(page: Page, path: string): Promise<string> {
  // Playwright's own `setInputFiles` would send a copy, which has no path.
  const devTools = await page.context().newCDPSession(page)
  const expression = "window.picker = Object.assign(document.createElement('input'), { type: 'file' })"
  const { result } = await devTools.send('Runtime.evaluate', { expression })
  await devTools.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId })
  return page.evaluate(() => {
    const picker: HTMLInputElement = Reflect.get(window, 'picker')
    return desktopAPI.audio.getPathForFile(picker.files?.[0] ?? {})
  })
}

/** Picks a file and asks for its transcription with speakers. */
export async function transcribeFile(page: Page, path: string, options: Partial<HubTranscribeRequest> = {}) {
  const request = { audioPath: await pickFile(page, path), ...READY_MODELS, cloudSyncOptedOut: true, ...options }
  return page.evaluate((request) => desktopAPI.offline.hub.transcribeFile(request), request)
}

/** Collects the events of the transcription queue that reach this page from now on. */
export async function watchJobs(page: Page) {
  const seen = await page.evaluateHandle(() => {
    const events: QueueJobUpdateEvent[] = []
    desktopAPI.offline.hub.onJobUpdate((event) => events.push(event))
    return events
  })
  const events = () => seen.jsonValue()
  const waitFor = (what: string, matches: (event: QueueJobUpdateEvent) => boolean) =>
    waitUntil(what, async () => (await events()).find(matches), 90_000)
  return {
    events,
    waitFor,
    ending: () => waitFor('the end of the job', ({ type }) => ['completed', 'failed', 'cancelled'].includes(type)),
  }
}
