/** The worker's end of `worker.ts`. */
import { Worker as Thread } from 'node:worker_threads'
import { WORKER_BOOTED, type WorkerProtocol } from './worker-protocol'

/**
 * Native code can block the worker's main thread for an hour, and then nothing there notices that the parent was
 * killed. So a second thread watches. On Windows the system ends the worker with its parent.
 */
const PARENT_WATCH = `
  const parent = require('node:worker_threads').workerData
  setInterval(() => process.ppid === parent || process.kill(process.pid, 'SIGKILL'), 250)`

/**
 * Call it once, at the top level of a `*.worker.ts`. Requests are handled as they come, also while an earlier one is
 * still awaited. An error that `handle` lets through ends the worker, so report expected failures as replies.
 */
export function serveParent<Request, Reply>(
  protocol: WorkerProtocol<Request, Reply>,
  handle: (request: Request, post: (reply: Reply) => void) => unknown,
): void {
  if (!process.send) throw new Error(`${protocol.name}.worker is started by startWorker, not by itself`)
  // A failure to send means that the parent is gone; `disconnect` follows.
  const post = (reply: unknown) => void process.send?.(reply, () => {})

  new Thread(PARENT_WATCH, { eval: true, workerData: process.ppid }).unref()
  process.on('disconnect', () => process.exit())
  process.on('message', (message) => handle(protocol.requests.parse(message), post))
  post(WORKER_BOOTED)
}
