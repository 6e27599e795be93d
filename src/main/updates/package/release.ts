import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'
import { isVersion } from './version'

/** What packaging writes into an application folder. A build without it is a development run. */
export interface Release {
  version: string
  /** The system, processor and Node.js that its native parts are built for, such as `linux-x64-node20`. */
  target: string
  /** Checks the signature of updates, as PEM. */
  publicKey: string
  /** The team that signs the copy for macOS. */
  appleTeamId: string | null
}

export function readRelease(applicationFolder: string): Release | null {
  const file = join(applicationFolder, 'installed.json')
  const fields = existsSync(file) ? parseJson(readFileSync(file, 'utf8')) : null
  if (!isRecord(fields)) return null
  const { version, target, publicKey, appleTeamId } = fields
  if (!isVersion(version) || !isNonEmptyText(target) || !isNonEmptyText(publicKey)) return null
  return { version, target, publicKey, appleTeamId: isNonEmptyText(appleTeamId) ? appleTeamId : null }
}
