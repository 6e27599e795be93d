/*
 * Prepares a whole run: it builds the application, has one ready profile made in a temporary
 * folder, and provides that to the tests, where `launchSignedIn` copies it. The returned function
 * removes the folder after the run.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { removeFolder } from '@test/fixtures/remove-folder'
import type { TestProject } from 'vitest/node'
import { createReadyProfile, type ReadyProfile } from './ready-profile'

declare module 'vitest' {
  interface ProvidedContext {
    readyProfile: ReadyProfile
  }
}

/** Builds the application and signs in to it once, for all journeys of a run. */
export default async function setUpJourneys(project: TestProject): Promise<() => Promise<void>> {
  // Must come first, since the profile is made with the built application.
  execFileSync(process.execPath, ['scripts/build-for-tests.mjs'], { stdio: 'inherit' })
  const folder = mkdtempSync(join(tmpdir(), 'quorvel-ready-'))
  project.provide('readyProfile', await createReadyProfile(folder))
  return () => removeFolder(folder)
}
