import type { CaptureGraph } from '@renderer/lib/audio/capture-graph'
import type { Milliseconds } from '@shared/time/durations'
import type { RecordingClock } from '../../recording-clock'
import type { StatePublisher } from '../../state-publisher'

/** What each of the watches around a running capture gets. */
export interface WatchedCapture {
  sessionId: string
  graph: CaptureGraph
  clock: RecordingClock
  publisher: Pick<StatePublisher<Milliseconds>, 'state' | 'update'>
}
