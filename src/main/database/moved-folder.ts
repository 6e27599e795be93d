/** Rows keep whole paths, and the folder that holds them may have been moved or copied since they were written. */
import { existsSync, realpathSync } from 'node:fs'
import { dirname, join, sep } from 'node:path'
import { createLogger } from '@node/log'
import { parseJson } from '@shared/json'
import { type Db, execute, selectAll, selectValue, transaction } from './statements'

const log = createLogger('Database')

/** What lies in one of our folders, as Windows or POSIX writes it. */
const PLACE_IN_FOLDER = /^.*[\\/]((?:offline-staging|recordings|sync-video|quorvel-hub-capture|models)[\\/].+)$/s

/** Their files always lie in our folder. */
const OWN_PATHS = {
  local_audio_paths: ['local_audio_path'],
  local_screenshot_text: ['image_path'],
  offline_pending_sync: ['staging_json_path', 'staging_audio_path'],
  offline_sync_video_legs: ['staging_json_path'],
  recording_sessions: ['temp_dir', 'temp_video_path', 'temp_audio_path', 'mp4_path'],
  sync_video_precompress: ['video_path', 'output_path'],
}

/** These may also lie where the person has put them, perhaps in a folder of the same name. */
const OTHER_PATHS = {
  offline_models_state: ['file_path'],
  offline_transcribe_queue: ['audio_path'],
}

/** Returns the new path, or null for one that stays. */
type Follow = (path: string) => string | null

/** Corrects the paths that lead to where the data folder was before. Never throws: the next start tries again. */
export function followMovedFolder(db: Db, folder: string): void {
  try {
    const formerFolders = new Set<string>()
    const follow = followTo(folder, formerFolders)
    const followOurs: Follow = (path) => {
      const moved = [...formerFolders].some((former) => path.startsWith(former)) ? follow(path) : null
      return moved && existsSync(moved) ? moved : null
    }
    const place = join(realpathSync(folder), sep)
    const count = transaction(
      db,
      () => correctAll(db, OWN_PATHS, place, follow) + correctAll(db, OTHER_PATHS, place, followOurs),
    )
    if (count > 0) log.info(`The data folder has moved: ${count} rows lead to its new place`)
  } catch (error) {
    log.warn('The paths of a moved data folder could not be corrected:', error)
  }
}

/** A path that leads into the folder already stays, also when it does so through a link. Notes where the others led. */
function followTo(folder: string, formerFolders: Set<string>): Follow {
  const realFolder = realpathSync(folder)
  const linked = ['offline-staging', 'recordings', 'sync-video', 'models'].map((name) => join(folder, name))
  const places = [folder, realFolder, ...linked.filter((path) => existsSync(path)).map((path) => realpathSync(path))]
  const prefixes = [...new Set(places.map((place) => join(place, sep)))]
  return (path) => {
    if (prefixes.some((prefix) => path.startsWith(prefix))) return null
    const place = path.match(PLACE_IN_FOLDER)?.[1]
    const moved = place && join(realFolder, ...place.split(/[\\/]/))
    if (!moved || !existsSync(dirname(moved))) return null
    formerFolders.add(path.slice(0, -place.length))
    return moved
  }
}

/** This runs at every start, so the rows that lead to `place` are left out by SQLite. */
function correctAll(db: Db, tables: Record<string, string[]>, place: string, follow: Follow): number {
  let count = 0
  for (const [table, columns] of Object.entries(tables)) {
    const isElsewhere = columns.map((column) => `instr(${column}, @place) <> 1`).join(' OR ')
    const sql = `SELECT rowid, ${columns.join(', ')} FROM ${table} WHERE ${isElsewhere}`
    for (const { rowid, ...paths } of selectAll<Record<string, unknown>>(db, sql, { place })) {
      const moved = columns.filter((column) => typeof paths[column] === 'string' && follow(paths[column]) !== null)
      for (const column of moved) {
        execute(db, `UPDATE ${table} SET ${column} = ? WHERE rowid = ?`, follow(String(paths[column])), rowid)
      }
      if (moved.length === 0) continue
      if (table === 'recording_sessions') correctScreenshots(db, rowid, follow)
      count++
    }
  }
  return count
}

function correctScreenshots(db: Db, rowid: unknown, follow: Follow): void {
  const list = parseJson(
    selectValue<string>(db, 'SELECT screenshots FROM recording_sessions WHERE rowid = ?', rowid) ?? '',
  )
  if (!Array.isArray(list)) return
  const moved = JSON.stringify(list, (_, value) => (typeof value === 'string' ? (follow(value) ?? value) : value))
  execute(db, 'UPDATE recording_sessions SET screenshots = ? WHERE rowid = ?', moved, rowid)
}
