/** A computer on which somebody has signed in, and the cloud that knows them. Made once per run, copied for each test. */
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { type TestAccount, TestCloud } from '@test/fixtures/cloud/test-cloud'
import { signIn } from './account-steps'
import { RunningApp } from './running-app'

export interface ReadyProfile {
  folder: string
  account: TestAccount
}

export async function createReadyProfile(folder: string): Promise<ReadyProfile> {
  const cloud = await TestCloud.create(join(folder, 'cloud'))
  const account = await cloud.createAccount()
  const app = new RunningApp({ home: join(folder, 'home'), apiUrl: cloud.url })
  try {
    const page = await app.mainPage()
    await signIn(page, account)
    // The browser keeps compiled scripts from their second use on: each copy then starts with less work.
    await page.reload()
    await page.locator('[data-user-menu]').waitFor()
    // Each copy must find a port of its own.
    cloud.service.store.run("DELETE FROM service_values WHERE name LIKE '%_port'")
    return { folder, account }
  } finally {
    await app.quit()
    await cloud.stop()
  }
}

export function copyReadyProfile({ folder }: ReadyProfile, target: string): { home: string; cloudDataDir: string } {
  cpSync(folder, target, { recursive: true, filter: (path) => !/\/(Singleton\w+|bin|logs)$/.test(path) })
  return { home: join(target, 'home'), cloudDataDir: join(target, 'cloud') }
}
