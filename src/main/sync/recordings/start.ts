import type { LocalRecordings } from '@main/offline/recordings/start'
import { OfflineSyncService } from './service'

export function startOfflineSync({ recordings }: { recordings: LocalRecordings }): OfflineSyncService {
  return new OfflineSyncService({ recordings })
}
