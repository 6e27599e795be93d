/*
 * Records a microphone test through a capture graph opened for both sources. The graph is opened
 * and checked first, then a recorder takes its saved stream, and `stop` or `cancel` ends both the
 * recorder and the graph. A capture can be ended by one of the two only.
 */
import type { CaptureGraph } from '../capture-graph'
import { openCaptureGraph } from './open'

const MIME_TYPE = 'audio/webm;codecs=opus'

export interface MicTestResult extends Pick<CaptureGraph, 'echo' | 'micFellBack' | 'micLabel'> {
  blob: Blob
  /** Whether the computer's sound was recorded. */
  systemAudio: boolean
}

export interface MicTestCapture {
  /** The microphone's RMS. */
  level(): number
  stop(): Promise<MicTestResult>
  cancel(): void
}

/** Records what a meeting would keep, through a meeting's graph. Rejects when the microphone cannot be opened. */
export async function startMicTestCapture(
  { deviceId, signal }: { deviceId?: string; signal?: AbortSignal },
  openGraph = openCaptureGraph,
): Promise<MicTestCapture> {
  const graph = await openGraph({ source: 'both', micDeviceId: deviceId, signal })
  try {
    // The graph can open without a microphone. Throwing inside the `try` closes it before the
    // caller sees the error.
    if (!graph.tracks.microphone) throw new Error('The microphone could not be opened')
    return record(graph)
  } catch (error) {
    void graph.close()
    throw error
  }
}

function record(graph: CaptureGraph): MicTestCapture {
  const recorder = new MediaRecorder(graph.savedStream, { mimeType: MIME_TYPE })
  const file = new Promise<Blob>((resolve) => {
    // `start` is given no time slice, so the data comes in one piece after `stop`.
    recorder.ondataavailable = ({ data }) => resolve(data)
  })
  recorder.start()
  graph.setPaused(false)

  return {
    level: () => graph.readLevel('microphone'),
    async stop() {
      recorder.stop()
      const blob = await file
      const { echo, micFellBack, micLabel, systemFellBack } = graph
      await graph.close()
      return { blob, echo, micFellBack, micLabel, systemAudio: !systemFellBack }
    },
    cancel() {
      recorder.stop()
      void graph.close()
    },
  }
}
