import { temporaryFolder } from '@test/fixtures/temporary-folder'
import type { Page } from 'playwright-core'
import { onTestFailed, onTestFinished } from 'vitest'
import { type AppOptions, RunningApp } from './running-app'

/** Starts the application for the rest of this test, without waiting for anything. */
export function spawnApp(options: Partial<AppOptions> = {}): RunningApp {
  const app = new RunningApp({ ...options, home: options.home ?? temporaryFolder() })
  onTestFailed(() => console.log(`What the main process printed:\n${app.output}`))
  onTestFinished(() => app.dispose())
  return app
}

/** Starts the application for the rest of this test and waits for its main window. */
export async function launchApp(options: Partial<AppOptions> = {}): Promise<{ app: RunningApp; page: Page }> {
  const app = spawnApp(options)
  return { app, page: await app.mainPage() }
}
