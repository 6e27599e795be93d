/** How small the copy of a screen video is that goes to the cloud. */
export const SYNC_VIDEO_QUALITIES = ['recommended', 'smaller', 'smallest'] as const

export type SyncVideoQuality = (typeof SYNC_VIDEO_QUALITIES)[number]

const DEFAULT_SYNC_VIDEO_QUALITY: SyncVideoQuality = 'recommended'

export function normalizeSyncVideoQuality(value: unknown): SyncVideoQuality {
  return SYNC_VIDEO_QUALITIES.find((quality) => quality === value) ?? DEFAULT_SYNC_VIDEO_QUALITY
}
