/*
 * Runs the AEC3 canceller in a worker. `init` builds it and is answered with `ready` and its
 * latency; a later message brings the port on which frames arrive, are cleaned in place and go
 * back.
 */
import { errorMessage } from '@shared/errors'
import { SECOND } from '@shared/time/durations'
import { AEC3_LATENCY_SAMPLES, createAec3Canceller } from './canceller'
import { FrameCleaner } from './frame-cleaner'
import type { Aec3Frame, FromWorker, ToWorker } from './protocol'

const STATS_INTERVAL_MS = 5 * SECOND

const post = (message: FromWorker) => postMessage(message)
let cleaner: FrameCleaner | undefined

addEventListener('message', async ({ data }: MessageEvent<ToWorker>) => {
  try {
    if (data.type === 'init') {
      cleaner = new FrameCleaner(await createAec3Canceller(data.module))
      post({ type: 'ready', latencySamples: AEC3_LATENCY_SAMPLES })
    } else if (cleaner) {
      // The port has to be sent after `ready`: until the canceller is built, this branch is
      // skipped.
      serveFrames(data.port, cleaner)
    }
  } catch (error) {
    post({ type: 'failed', message: errorMessage(error) })
  }
})

function serveFrames(port: MessagePort, frames: FrameCleaner): void {
  port.onmessage = ({ data: frame }: MessageEvent<Aec3Frame>) => {
    frames.clean(frame.buf)
    // Transfers the buffer back without a copy, so the bridge can use it again.
    port.postMessage(frame, [frame.buf.buffer])
  }
  setInterval(() => post({ type: 'stats', stats: frames.takeStats() }), STATS_INTERVAL_MS)
}
