import { writeLog } from '@node/log'

/** Runs work that nobody waits for. A failure, thrown or rejected, is logged after `label` and goes no further. */
export function runInBackground(label: string, work: () => unknown): void {
  const run = async () => work()
  run().catch((error: unknown) => writeLog('warning', `${label} failed:`, error))
}
