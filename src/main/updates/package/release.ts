import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseJsonAs } from '@shared/schemas'
import * as z from 'zod'

/** What packaging writes into an application folder. A build without it is a development run. */
const release = z.object({
  version: z.string().refine(isVersion),
  /** The system, processor and Node.js that its native parts are built for, such as `linux-x64-node20`. */
  target: z.string().min(1),
  /** Checks the signature of updates, as PEM. */
  publicKey: z.string().min(1),
  /** The team that signs the copy for macOS. */
  appleTeamId: z.string().min(1).nullable().catch(null),
})

export type Release = z.infer<typeof release>

export function readRelease(applicationFolder: string): Release | null {
  const file = join(applicationFolder, 'installed.json')
  return existsSync(file) ? parseJsonAs(release, readFileSync(file, 'utf8')) : null
}

/** Three whole numbers, which also makes a version safe as the name of a folder. */
export function isVersion(value: unknown): value is string {
  return typeof value === 'string' && /^\d+\.\d+\.\d+$/.test(value)
}

/** Below zero when the first is older. */
export function compareVersions(one: string, other: string): number {
  return one.localeCompare(other, 'en', { numeric: true })
}
