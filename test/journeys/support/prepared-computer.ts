import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { DATABASE_FILE_NAME } from '@main/database/connection'
import { openAndMigrate } from '@main/database/open'
import type { Db } from '@main/database/statements'
import { temporaryFolder } from '@test/fixtures/temporary-folder'
import { userDataDirOf } from './running-app'

/** The `home` of a computer whose database holds what an earlier run would have left there. */
export function preparedComputer(fill: (db: Db, userDataDir: string) => void): string {
  const home = temporaryFolder()
  const userDataDir = userDataDirOf(home)
  mkdirSync(userDataDir, { recursive: true })
  const db = openAndMigrate(join(userDataDir, DATABASE_FILE_NAME))
  fill(db, userDataDir)
  db.close()
  return home
}
