import type { LocalRecordings } from '@main/offline/recordings/start'
import { serveCloudSyncSizes } from './serve'
import { OfflineSyncService } from './service'

export function startOfflineSync({ recordings }: { recordings: LocalRecordings }): OfflineSyncService {
  serveCloudSyncSizes()
  return new OfflineSyncService({ recordings })
}
