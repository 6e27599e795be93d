import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'

interface Installation {
  name: string
  version: string
  isPackaged: boolean
  applicationFolder: string
}

/** Once bundled, this code lies one folder below the application's. An installed copy has an `installed.json` there. */
export function readInstallation(): Installation {
  const applicationFolder = dirname(dirname(fileURLToPath(import.meta.url)))
  const marker = join(applicationFolder, 'installed.json')
  const isPackaged = existsSync(marker)
  const facts = isPackaged ? parseJson(readFileSync(marker, 'utf8')) : undefined
  const version = isRecord(facts) && isNonEmptyText(facts.version) ? facts.version : __APP_VERSION__
  return { name: 'Quorvel', version, isPackaged, applicationFolder }
}
