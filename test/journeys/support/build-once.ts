/*
 * Runs the build script for the tests and waits for it. A failing build throws.
 */
import { execFileSync } from 'node:child_process'

export default function buildOnce(): void {
  execFileSync(process.execPath, ['scripts/build-for-tests.mjs'], { stdio: 'inherit' })
}
