import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { ModelsFolderInfo } from '@bridge/namespaces/offline/models-folder'
import { isSamePath } from '@main/offline/models/folder'
import type { OfflineModelStateRow } from '@shared/models/model-state'

/** The part of the folder's summary that comes from the rows. */
export function describeModelsFolder(
  rows: OfflineModelStateRow[],
  folder: string,
): Pick<ModelsFolderInfo, 'usedBytes' | 'elsewhere' | 'unavailableCount'> {
  const summary = { usedBytes: 0, elsewhere: { count: 0, bytes: 0, reachable: 0 }, unavailableCount: 0 }
  for (const { state, file_path, total_bytes } of rows) {
    if (!file_path) continue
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
