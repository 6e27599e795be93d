import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { OfflineSyncRow } from '@bridge/namespaces/offline/queue'
import { forgetLocalRecording } from '@main/database/local/forget-recording'
import type { Db } from '@main/database/statements'
import { getOwnFolder } from '@main/files/own-folders'
import { isFileOfRecording } from './staging-file'

/**
 * Returns the number of files deleted. The files go first: when one cannot be deleted, the recording stays
 * listed and can be deleted again. A path of the row that lies outside the staging folder is never touched.
 */
export function deleteLocalRowForever(db: Db, { user_id, client_staging_id }: OfflineSyncRow): number {
  const folder = getOwnFolder('offline-staging')
  const names = existsSync(folder) ? readdirSync(folder) : []
  const files = names.filter((name) => isFileOfRecording(name, client_staging_id))
  for (const name of files) rmSync(join(folder, name), { force: true })
  forgetLocalRecording(db, user_id, client_staging_id)
  return files.length
}
