/** The meeting blueprints as last fetched. The table is emptied when another user signs in. */

import type { Blueprint, NewBlueprint } from '@bridge/namespaces/blueprints'
import { section } from '@bridge/schemas/blueprints'
import { insertRow, pickColumns } from '../rows'
import { type Db, execute, selectAll, selectRow, selectValue, transaction } from '../statements'
import { parseListOf } from '../stored-json'

type BlueprintRow = Omit<Blueprint, 'sections_json' | 'is_builtin' | 'is_public'> & {
  sections_json: string | null
  is_builtin: number
  is_public: number
}

export function replaceBlueprintCache(db: Db, blueprints: NewBlueprint[]): void {
  const now = Date.now()
  transaction(db, () => {
    clearBlueprintCache(db)
    for (const blueprint of blueprints) {
      insertRow(db, 'blueprint_cache', {
        ...pickColumns(blueprint, ['id', 'user_id', 'name', 'emoji', 'category', 'meeting_context', 'usage_count']),
        sections_json: JSON.stringify(blueprint.sections_json),
        is_builtin: blueprint.is_builtin ? 1 : 0,
        is_public: blueprint.is_public ? 1 : 0,
        cached_at: now,
        updated_at: now,
      })
    }
  })
}

/** In the order in which they were delivered. */
export function getCachedBlueprints(db: Db): Blueprint[] {
  return selectAll<BlueprintRow>(db, 'SELECT * FROM blueprint_cache ORDER BY rowid').map(toBlueprint)
}

export function getCachedBlueprintById(db: Db, id: string): Blueprint | null {
  const row = selectRow<BlueprintRow>(db, 'SELECT * FROM blueprint_cache WHERE id = ?', id)
  return row && toBlueprint(row)
}

/** 0 when nothing is cached. */
export function getCacheTimestamp(db: Db): number {
  return selectValue(db, 'SELECT max(cached_at) FROM blueprint_cache') ?? 0
}

export function clearBlueprintCache(db: Db): void {
  execute(db, 'DELETE FROM blueprint_cache')
}

function toBlueprint(row: BlueprintRow): Blueprint {
  return {
    ...row,
    sections_json: parseListOf(section, row.sections_json),
    is_builtin: row.is_builtin === 1,
    is_public: row.is_public === 1,
  }
}
