import type { Migration } from '../migration'

/** Applies earlier versions again, for databases that skipped them because two entries once shared a number. */
export function repairSkippedVersions(versions: number[], earlier: readonly Migration[]): Migration {
  const skipped = versions.map((version) => {
    const migration = earlier.find((each) => each.version === version)
    if (!migration) throw new Error(`[Migrations] v99 repair: no migration v${version}`)
    return migration
  })
  return {
    version: 99,
    name: 'repair_dictation_version_collision',
    addColumns: skipped.flatMap((migration) => migration.addColumns ?? []),
    sql: skipped.flatMap((migration) => migration.sql ?? []).join('\n'),
  }
}
