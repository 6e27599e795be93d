import { startTestCloud, type TestAccount, type TestCloud } from '@test/fixtures/cloud'
import { writeModelsSource } from '@test/fixtures/models-source'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { inject, onTestFailed, onTestFinished } from 'vitest'
import { copyReadyProfile } from './ready-profile'
import { type AppOptions, RunningApp, userDataDirOf } from './running-app'

/** Starts the application for the rest of this test, without waiting for anything. */
export function spawnApp(options: Partial<AppOptions> = {}): RunningApp {
  const app = new RunningApp({ ...options, home: options.home ?? temporaryFolder() })
  let log = ''
  onTestFinished(async () => {
    await app.dispose()
    // The temporary folder is removed before `onTestFailed` runs.
    log = app.log
  })
  onTestFailed(() => console.log(`What the main process printed and logged:\n${app.output}${log}`))
  return app
}

/** Starts the application for the rest of this test and waits for its main window. */
export async function launchApp(options: Partial<AppOptions> = {}): Promise<{ app: RunningApp; page: Page }> {
  const app = spawnApp(options)
  return { app, page: await app.mainPage() }
}

export interface SignedInOptions extends Partial<Omit<AppOptions, 'home' | 'apiUrl'>> {
  /** Runs before the start: seeds the cloud, or puts files into the user-data folder. */
  prepare?(context: { cloud: TestCloud; account: TestAccount; userDataDir: string }): unknown
}

/**
 * Starts the application on Home, for a person who has signed in before and said no to cloud AI.
 * `launchApp(computer)` starts the same computer again.
 */
export async function launchSignedIn({ prepare, ...options }: SignedInOptions = {}) {
  const profile = inject('readyProfile')
  const { home, cloudDataDir } = copyReadyProfile(profile, temporaryFolder())
  const cloud = await startTestCloud(cloudDataDir)
  writeModelsSource(cloud.modelsSource)
  const { account } = profile
  await prepare?.({ cloud, account, userDataDir: userDataDirOf(home) })

  const computer = { ...options, home, apiUrl: cloud.url }
  const { app, page } = await launchApp(computer)
  await page.locator('[data-user-menu]').waitFor()
  await page.getByRole('heading', { level: 1 }).waitFor()
  return { app, page, cloud, account, computer }
}
