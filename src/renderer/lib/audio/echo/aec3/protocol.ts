/** What the engine (page), the worker and the bridge (audio thread) agree on. */

/** 10 ms. */
export const FRAME = 480

/** `buf` holds FRAME samples of the microphone, then as many of the reference. The reply has the microphone cleaned. */
export interface Aec3Frame {
  seq: number
  buf: Float32Array<ArrayBuffer>
}

export interface Aec3Stats {
  frames: number
  /** How much quieter the microphone left than it came while the reference played. Null when it did not play. */
  erleDb: number | null
  /** Null: our build of the canceller does not tell its estimate of the echo's delay. */
  delayMs: number | null
  busyMs: number
  maxFrameMs: number
  errors: number
}

export type ToWorker = { type: 'init'; module: WebAssembly.Module } | { type: 'connect'; port: MessagePort }

export type FromWorker =
  { type: 'ready'; latencySamples: number } | { type: 'stats'; stats: Aec3Stats } | { type: 'failed'; message: string }
