/** Recordings on their way from a list to a collection, by the pointer. */

import { type FileableItem, splitForFiling } from '@renderer/lib/collections/memberships'
import { asStagingId, type StagingId } from '@shared/ids'
import { isNonEmptyText, isRecord, parseJson } from '@shared/json'

export const RECORDINGS_DRAG_TYPE = 'application/x-quorvel-recordings'

export interface RecordingsDrag {
  /** The collection that the drag started in. */
  fromId: string | null
  mediaIds: string[]
  stagingIds: StagingId[]
}

type DragData = { dataTransfer: DataTransfer | null }

/** Returns false when none of them can be filed. */
export function startRecordingsDrag(event: DragData, items: readonly FileableItem[], fromId: string | null): boolean {
  const { mediaIds, stagingIds } = splitForFiling(items)
  if (!event.dataTransfer || mediaIds.length + stagingIds.length === 0) return false
  const drag: RecordingsDrag = { fromId, mediaIds, stagingIds }
  event.dataTransfer.setData(RECORDINGS_DRAG_TYPE, JSON.stringify(drag))
  event.dataTransfer.effectAllowed = 'copyMove'
  return true
}

/** While a drag is under way, only its type can be read. */
export function carriesRecordings({ dataTransfer }: DragData): boolean {
  return dataTransfer?.types.includes(RECORDINGS_DRAG_TYPE) ?? false
}

export function readRecordingsDrag({ dataTransfer }: DragData): RecordingsDrag | null {
  const drag = parseJson(dataTransfer?.getData(RECORDINGS_DRAG_TYPE) ?? '')
  if (!isRecord(drag)) return null
  const textsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isNonEmptyText) : [])
  const mediaIds = textsOf(drag.mediaIds)
  const stagingIds = textsOf(drag.stagingIds).map(asStagingId)
  if (mediaIds.length + stagingIds.length === 0) return null
  return { fromId: typeof drag.fromId === 'string' ? drag.fromId : null, mediaIds, stagingIds }
}
