/*
 * Removes cached transcripts from before a fixed moment, after writing them to a JSON file. The
 * `before` step must run ahead of the SQL, since it reads the very rows that the SQL deletes. Its
 * counts serve the log alone.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createLogger } from '@node/log'
import { type Db, selectAll } from '../../statements'
import type { Migration } from '../migration'

const log = createLogger('Migrations')

const NAME = 'legacy_whole_text_cache_sweep_pr815'
const CUTOFF_MS = 1780234981000

// Backup and sweep share these, so the backup holds exactly what is removed.
const LEGACY_LIST_ROWS = `cached_transcripts WHERE cached_at < ${CUTOFF_MS}`
/**
 * A detail also goes when its list row is old, even if it was cached at the cutoff or later
 * itself. So details must be deleted before list rows: afterwards the subquery would find nothing.
 */
const LEGACY_DETAILS = `cached_transcript_details WHERE cached_at < ${CUTOFF_MS} OR id IN (SELECT id FROM ${LEGACY_LIST_ROWS})`

export default {
  version: 60,
  name: NAME,
  before(db: Db) {
    const { deletedDetails, deletedList } = backupAndCountLegacyCacheRows(db)
    // Zero also comes back from a failed backup; the SQL deletes the rows all the same.
    if (deletedDetails + deletedList === 0) return
    log.info(`v60 removes ${deletedList} cached list rows and ${deletedDetails} details`)
  },
  sql: `
    DELETE FROM ${LEGACY_DETAILS};
    DELETE FROM ${LEGACY_LIST_ROWS};
  `,
} satisfies Migration

/** Best effort: the rows are only a cache, so a failed backup never stops the migration. */
function backupAndCountLegacyCacheRows(db: Db): { deletedDetails: number; deletedList: number } {
  try {
    const details = selectAll(db, `SELECT id, data, cached_at FROM ${LEGACY_DETAILS}`)
    const list = selectAll(db, `SELECT id, data, media_id, file_name, created_at, cached_at FROM ${LEGACY_LIST_ROWS}`)
    // The folder lies beside the database file, and no file is written when nothing is old enough.
    if (details.length + list.length > 0) writeBackup(join(dirname(db.name), 'migration-backups'), details, list)
    return { deletedDetails: details.length, deletedList: list.length }
  } catch (error) {
    log.warn('v60 backup failed:', error)
    return { deletedDetails: 0, deletedList: 0 }
  }
}

function writeBackup(folder: string, cachedTranscriptDetails: unknown[], cachedTranscripts: unknown[]): void {
  const now = new Date()
  const backup = {
    migrationVersion: 60,
    migrationName: NAME,
    cutoffMs: CUTOFF_MS,
    capturedAt: now.getTime(),
    cachedTranscriptDetails,
    cachedTranscripts,
  }
  mkdirSync(folder, { recursive: true })
  // Windows allows no colons in file names, so `03:04:05.678Z` becomes `030405.678Z`.
  writeFileSync(join(folder, `migration-v60-${now.toISOString().replaceAll(':', '')}.json`), JSON.stringify(backup))
}
