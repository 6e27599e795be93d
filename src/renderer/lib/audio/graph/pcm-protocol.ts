export const PCM_PROCESSOR = 'pcm-processor'
export const GRAPH_SAMPLE_RATE = 48_000

export type ToPcmProcessor = { type: 'pause'; isPaused: boolean } | { type: 'finish' }

export type FromPcmProcessor =
  | { type: 'audio'; buffer: ArrayBuffer }
  /** In place of a frame while paused. */
  | { type: 'idle' }
  | { type: 'finished' }
