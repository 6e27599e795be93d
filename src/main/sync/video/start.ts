import { runInBackground } from '@main/background'
import { getDatabase } from '@main/database/connection'
import type { Service } from '@main/lifecycle'
import type { LocalRecordings } from '@main/offline/recordings/start'
import { SyncVideoLegs } from './legs'
import { SyncVideoPrecompressor } from './precompressor'
import { serveVideoLeg } from './serve'

export function startSyncVideo({ recordings }: { recordings: LocalRecordings }): Service {
  const precompressor = new SyncVideoPrecompressor()
  const legs = new SyncVideoLegs({ precompressor })
  const stopServing = serveVideoLeg(legs, precompressor)
  const unsubscribe = recordings.events.on('video-attached', (row, isNew) =>
    runInBackground('[sync-video-precompress] queueing', () =>
      precompressor.queueAfterAttach(getDatabase(), row, isNew),
    ),
  )
  return {
    afterStartUp() {
      precompressor.start()
      legs.start()
    },
    async stop() {
      unsubscribe()
      await stopServing()
      await Promise.all([legs.stop(), precompressor.stop()])
    },
  }
}
