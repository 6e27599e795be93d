/*
 * Reports where the model files lie and moves them to another folder, one move at a time. start()
 * refuses or accepts: #prepare runs the checks, plans the move and stores the new folder, then
 * #run moves the files in the background while start() has already returned. Progress and the
 * outcome reach listeners as events. #move marks a move from its first check to its end, and #work
 * holds the latest background task, which start() and stop() wait for.
 */
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type {
  ModelsFolderInfo,
  ModelsFolderMoveDone,
  ModelsFolderMoveProgress,
  ModelsFolderMoveStart,
  ModelsFolderRefusal,
} from '@bridge/namespaces/offline/models-folder'
import { getDatabase } from '@main/database/connection'
import { listModelStates } from '@main/database/models/model-states'
import type { ModelDownloadService } from '@main/offline/models/download-service'
import { type FreeBytesReader, isSamePath, locateModelsDir, probeFolder } from '@main/offline/models/folder'
import { Emitter } from '@shared/events'
import type { OfflineModelStateRow } from '@shared/models/model-state'
import { recordModelsFolderEvent } from './events'
import { removeStaleMovingFiles, runCleanupList } from './leftovers'
import { moveModelsInto } from './move'
import { bytesToCopy, type MoveItem, planMove } from './plan'

export interface ModelsFolderDeps {
  models: Pick<ModelDownloadService, 'getModelsDir' | 'setModelsDir' | 'recheckModelsDir'>
  getBlocker(): 'downloading' | 'working' | null
  /** Before the move: unloads a language model that holds one of the files. */
  releaseLoaded(paths: string[]): Promise<boolean>
  releaseFile(path: string): Promise<boolean>
  readFreeBytes: FreeBytesReader
  /** False copies files even within one drive. */
  allowLink?: boolean
}

interface Events {
  progress: [progress: ModelsFolderMoveProgress]
  done: [done: ModelsFolderMoveDone]
}

/** Owns the folder setting, and runs one move at a time. */
export class ModelsFolderController extends Emitter<Events> {
  /** Set from the first check of a move on, so that two requests cannot both pass. */
  #move: AbortController | null = null
  /**
   * The last progress reported, which describe() returns as `moving`. It is null between moves and
   * until a move first reports.
   */
  #progress: ModelsFolderMoveProgress | null = null
  /**
   * Starts as a resolved promise, so waiting for it needs no null check.
   */
  #work: Promise<unknown> = Promise.resolve()

  constructor(private readonly deps: ModelsFolderDeps) {
    super()
  }

  async describe(): Promise<ModelsFolderInfo> {
    const { models, readFreeBytes } = this.deps
    const folder = locateModelsDir()
    const available = models.recheckModelsDir()
    // Free space is read only from a folder that is available; null means unknown.
    const freeBytes = available ? await readFreeBytes(folder.dir) : null
    const summary = describeModelsFolder(listModelStates(getDatabase()), folder.dir)
    return { ...folder, ...summary, available, freeBytes, moving: this.#progress }
  }

  /** Why no folder would be accepted now. */
  getBusyRefusal(): ModelsFolderRefusal | null {
    // A running move is named before any other blocker.
    return this.#move ? 'moving' : this.deps.getBlocker()
  }

  /** The current folder is accepted while models lie elsewhere: that finishes a move. A refusal changes nothing. */
  async start(folder: string): Promise<ModelsFolderMoveStart> {
    const busy = this.getBusyRefusal()
    if (busy) return { ok: false, refusal: busy }
    const move = new AbortController()
    this.#move = move
    try {
      // Removal of leftovers may still be deleting files, so the plan is made only after it has
      // ended.
      await this.#work
      const plan = await this.#prepare(folder)
      // #prepare returns a string for a refusal and a list for a plan. An empty list is still a
      // plan.
      if (typeof plan === 'string') {
        this.#move = null
        return { ok: false, refusal: plan }
      }
      // Deliberately not awaited: the caller learns that the move began, and 'done' tells how it
      // ended. #move stays set until #run clears it.
      this.#work = this.#run(plan, move.signal)
      return { ok: true }
    } catch (error) {
      // Without this, an error during the checks would leave every later request refused as
      // 'moving'.
      this.#move = null
      throw error
    }
  }

  useDefault(): Promise<ModelsFolderMoveStart> {
    return this.start(locateModelsDir().defaultDir)
  }

  cancel(): boolean {
    // The checks in #prepare do not look at the signal. A cancel during them takes effect when
    // moveModelsInto receives the aborted signal.
    this.#move?.abort()
    return this.#move !== null
  }

  /** After start-up. */
  async removeLeftovers(): Promise<void> {
    // A running move has partial files of its own, which must not be taken for leftovers.
    if (this.#move) return
    const { models, releaseFile } = this.deps
    const removal = Promise.all([
      removeStaleMovingFiles(models.getModelsDir()),
      runCleanupList(getDatabase(), releaseFile),
    ])
    // allSettled absorbs a failure for start() and stop(), which only need to know that the work
    // has ended. The caller of this method still gets the error from the line below.
    this.#work = Promise.allSettled([removal])
    await removal
  }

  async stop(): Promise<void> {
    this.cancel()
    await this.#work
  }

  /** Stores the choice before any file moves, so that downloads go there at once and a crash leaves it in place. */
  async #prepare(folder: string): Promise<MoveItem[] | ModelsFolderRefusal> {
    const { models, allowLink, readFreeBytes, releaseLoaded, getBlocker } = this.deps
    const isCurrent = isSamePath(folder, models.getModelsDir())
    // Only a new folder is created. If the current one is missing, for example on a detached
    // drive, it is refused instead of being made anew and empty.
    if (!probeFolder(folder, { create: !isCurrent, writeCheck: true }).available) return 'not_writable'
    const plan = await planMove(getDatabase(), folder, allowLink)
    // For a different folder an empty plan is fine: no file moves, and just the setting changes.
    if (isCurrent && plan.length === 0) return 'same_folder'
    const freeBytes = await readFreeBytes(folder)
    // Unknown free space does not block the move.
    if (freeBytes !== null && freeBytes < bytesToCopy(plan)) return 'not_enough_space'
    if (!(await releaseLoaded(plan.map(({ src }) => src)))) return 'model_in_use'
    // Asked a second time because the steps above wait, and a download or a job may have begun
    // since start() asked.
    const blocker = getBlocker()
    if (blocker) return blocker

    // The last step of the checks, so every refusal above leaves the setting as it was. If the
    // service does not accept the folder, that is reported as a download in progress.
    return models.setModelsDir(folder) ? plan : 'downloading'
  }

  async #run(plan: MoveItem[], signal: AbortSignal): Promise<void> {
    const db = getDatabase()
    const { releaseFile } = this.deps
    recordModelsFolderEvent(db, 'move_started', 'info', { models: plan.length, bytes: bytesToCopy(plan) })
    const onProgress = (progress: ModelsFolderMoveProgress) => {
      this.#progress = progress
      this.emit('progress', progress)
    }
    const done = await moveModelsInto(db, plan, { signal, onProgress, releaseFile })
    // Cleared before 'done' is emitted, so a listener that calls describe() sees no move, and one
    // that calls start() is not refused as 'moving'.
    this.#move = null
    this.#progress = null
    if (done.outcome === 'failed') recordModelsFolderEvent(db, 'move_failed', 'error', { ...done })
    else recordModelsFolderEvent(db, 'move_ended', 'info', { ...done })
    this.emit('done', done)
  }
}

/** The part of the folder's summary that comes from the rows. */
function describeModelsFolder(
  rows: OfflineModelStateRow[],
  folder: string,
): Pick<ModelsFolderInfo, 'usedBytes' | 'elsewhere' | 'unavailableCount'> {
  const summary = { usedBytes: 0, elsewhere: { count: 0, bytes: 0, reachable: 0 }, unavailableCount: 0 }
  // With D:\\models as the folder, a ready 4 GB model there adds 4 GB to usedBytes. A 2 GB model
  // on a detached drive adds 1 to the count and 2 GB to the bytes of `elsewhere`, but nothing to
  // `reachable`.
  for (const { state, file_path, total_bytes } of rows) {
    if (!file_path) continue
    // Counted wherever the file lies, so a failed row in another folder appears here and under
    // `elsewhere`.
    if (state === 'failed') summary.unavailableCount++
    if (!isSamePath(dirname(file_path), folder)) {
      summary.elsewhere.count++
      summary.elsewhere.bytes += total_bytes ?? 0
      if (existsSync(file_path)) summary.elsewhere.reachable++
    } else if (state === 'ready') {
      summary.usedBytes += total_bytes ?? 0
    }
  }
  return summary
}
