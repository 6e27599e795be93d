import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { listModelStates } from '@main/database/models/model-states'
import type { Db } from '@main/database/statements'
import { isSamePath } from '@main/offline/models/folder'

export interface MoveItem {
  modelId: string
  src: string
  dest: string
  bytes: number
  /** It can be linked instead of copied. */
  sameDrive: boolean
  sha256: string | null
}

/** Smallest first, so that a move which ends early has moved as many models as it could. Unreachable files stay. */
export async function planMove(db: Db, target: string, allowLink = true): Promise<MoveItem[]> {
  const targetDrive = (await stat(target).catch(() => null))?.dev
  const items: MoveItem[] = []
  for (const { model_id, file_path: src, sha256_actual, sha256_expected } of listModelStates(db)) {
    if (!src || isSamePath(dirname(src), target)) continue
    const file = await stat(src).catch(() => null)
    if (!file) continue
    items.push({
      modelId: model_id,
      src,
      dest: join(target, basename(src)),
      bytes: file.size,
      sameDrive: allowLink && file.dev === targetDrive,
      sha256: sha256_actual ?? sha256_expected,
    })
  }
  return items.sort((a, b) => a.bytes - b.bytes)
}

export function bytesToCopy(items: MoveItem[]): number {
  return items.reduce((sum, item) => sum + (item.sameDrive ? 0 : item.bytes), 0)
}
