import { createLogger } from '@node/log'
import { isRecord } from '@shared/json'

const log = createLogger('Database')

/** The global names of the workers that query the database on a timer, in the order in which they are stopped. */
const DB_POLLING_WORKER_GLOBALS = [
  '__quorvelOfflineSyncService',
  '__quorvelSyncScheduler',
  '__quorvelCloudSyncWorker',
] as const

type NamedStop = readonly [name: string, stop: () => void]

/** Runs before the database closes: a timer left running would reopen it and keep the process alive. */
export function stopDatabasePollingWorkers(scope: object = globalThis, extraStops: NamedStop[] = []): string[] {
  const stopped: string[] = []
  for (const [name, stop] of [...workerStopsIn(scope), ...extraStops]) {
    try {
      stop()
      stopped.push(name)
    } catch (error) {
      log.warn(`stopping ${name} before close threw (ignored):`, error)
    }
  }
  return stopped
}

function workerStopsIn(scope: object): NamedStop[] {
  return DB_POLLING_WORKER_GLOBALS.flatMap((name): NamedStop[] => {
    const worker: unknown = Reflect.get(scope, name)
    return isRecord(worker) && typeof worker.stop === 'function' ? [[name, worker.stop.bind(worker)]] : []
  })
}
