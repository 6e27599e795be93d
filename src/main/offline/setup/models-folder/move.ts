/** A row moves only once a checked file is in place under its final name, and only then is the old file deleted. */
import { createReadStream, createWriteStream, existsSync } from 'node:fs'
import { link } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import type { ModelsFolderMoveDone, ModelsFolderMoveProgress } from '@bridge/namespaces/offline/models-folder'
import { setModelFilePath } from '@main/database/models/model-states'
import { type Db, transaction } from '@main/database/statements'
import { computeSha256 } from '@main/files/sha256'
import { isSameFile } from '@main/offline/models/folder'
import { createLogger } from '@node/log'
import { renameWithRetry } from '@node/rename-with-retry'
import { addToCleanupList, MOVING_SUFFIX, runCleanupList, tryRemove } from './leftovers'
import { bytesToCopy, type MoveItem } from './plan'

interface MoveOptions {
  signal: AbortSignal
  onProgress(progress: ModelsFolderMoveProgress): void
  /** Frees an old file before it is deleted. With false it goes on the cleanup list. */
  releaseFile(path: string): Promise<boolean>
}

type Report = (phase: ModelsFolderMoveProgress['phase'], copiedBytes: number) => void

const CHUNK_BYTES = 1024 * 1024
const PROGRESS_INTERVAL_MS = 200

const log = createLogger('models-folder')

/** A damaged model is passed over. A target that cannot be written to ends the move. */
export async function moveModelsInto(db: Db, plan: MoveItem[], options: MoveOptions): Promise<ModelsFolderMoveDone> {
  const { signal, onProgress, releaseFile } = options
  const totalBytes = bytesToCopy(plan)
  let moved = 0
  let failedModelId: string | undefined
  for (const [index, item] of plan.entries()) {
    const { modelId } = item
    const bytesBefore = bytesToCopy(plan.slice(0, index))
    const report: Report = (phase, copiedBytes) =>
      onProgress({ modelId, phase, movedBytes: bytesBefore + (item.sameDrive ? 0 : copiedBytes), totalBytes })
    try {
      report('copying', 0)
      signal.throwIfAborted()
      if (!(await placeFile(item, signal, report))) {
        failedModelId ??= modelId
        continue
      }
      switchRow(db, item)
      moved++
      await runCleanupList(db, releaseFile)
    } catch (error) {
      if (signal.aborted) break
      log.warn(`${modelId} could not be moved:`, error)
      failedModelId = modelId
      break
    }
  }
  const remaining = plan.length - moved
  const outcome = remaining === 0 ? 'done' : signal.aborted ? 'cancelled' : 'failed'
  return { outcome, moved, remaining, ...(failedModelId && { failedModelId }) }
}

/** The old file is listed in the same step, so a crash cannot forget it. So is the copy of a model deleted meanwhile. */
function switchRow(db: Db, { modelId, src, dest }: MoveItem): void {
  transaction(db, () => addToCleanupList(db, setModelFilePath(db, modelId, dest) ? src : dest))
}

/** Returns whether `dest` holds the model. A file that is there already is never overwritten. */
async function placeFile(item: MoveItem, signal: AbortSignal, report: Report): Promise<boolean> {
  const { src, dest } = item
  const isIntact = async (path: string) => {
    report('checking', item.bytes)
    return (await computeSha256(path, signal)) === (item.sha256 ?? (await computeSha256(src, signal)))
  }
  if (existsSync(dest)) return (await isSameFile(src, dest)) || isIntact(dest)
  if (item.sameDrive && (await tryLink(src, dest))) return true

  const copy = dest + MOVING_SUFFIX
  try {
    await copyFile(src, copy, signal, report)
    if (!(await isIntact(copy))) return false
    await renameWithRetry(copy, dest)
    return true
  } finally {
    await tryRemove(copy)
  }
}

/** Some file systems, such as exFAT, have no hard links. */
function tryLink(src: string, dest: string): Promise<boolean> {
  return link(src, dest).then(
    () => true,
    () => false,
  )
}

function copyFile(src: string, dest: string, signal: AbortSignal, report: Report): Promise<void> {
  const source = createReadStream(src, { highWaterMark: CHUNK_BYTES })
  const copied = pipeline(source, createWriteStream(dest, { flush: true }), { signal })
  const timer = setInterval(() => report('copying', source.bytesRead), PROGRESS_INTERVAL_MS)
  return copied.finally(() => clearInterval(timer))
}
