import type { LocalRecordings } from '@main/offline/recordings/start'
import { serveLocalCopies } from './serve'
import { OfflineSyncService } from './service'

export function startOfflineSync({ recordings }: { recordings: LocalRecordings }): OfflineSyncService {
  serveLocalCopies()
  return new OfflineSyncService({ recordings })
}
