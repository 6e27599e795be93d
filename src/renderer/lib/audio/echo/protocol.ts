/** What the page and the echo cancellers on the audio thread agree on. */

export type AecAlgorithm = 'nlms-dtd' | 'speex-mdf' | 'webrtc-aec3'

/** Every algorithm registers this one name, so a context can load only one of them. */
export const AEC_PROCESSOR = 'aec-processor'
export const AEC_SAMPLE_RATE = 48_000
export const QUANTUM = 128
/** How late the sound leaves the AEC3 bridge of a context with the usual small buffer: 60 ms. */
export const AEC3_BRIDGE_DELAY_SAMPLES = 2880

/** For filling a frame, the canceller's own lag and an uneven beat: 40 ms. */
const AEC3_MARGIN_SAMPLES = 1920

/**
 * The audio thread renders a context's whole buffer in one go, and reads the worker's replies only afterwards. With a
 * delay shorter than that, the end of every buffer would leave with its echo.
 */
export function aec3DelaySamples(bufferSeconds: number): number {
  return Math.max(AEC3_BRIDGE_DELAY_SAMPLES, Math.round(bufferSeconds * AEC_SAMPLE_RATE) + AEC3_MARGIN_SAMPLES)
}

export interface AecFault {
  /** The processor heals the first two by itself. After the other two the canceller is gone for good. */
  reason: 'non-finite-input' | 'filter-reset' | 'exception' | 'processorerror'
  nonFiniteInputs?: number
  filterResets?: number
  message: string
}

export function isFatalAecFault({ reason }: AecFault): boolean {
  return reason === 'exception' || reason === 'processorerror'
}

export interface AecDiagnostics {
  /** The share of the sound that passed unprocessed. */
  bypassRatio: number
  state?: string
  algorithm?: AecAlgorithm
  warnings?: number
}

export type ToProcessor =
  | { type: 'reset' }
  | { type: 'enable-diagnostics'; enabled: boolean }
  | { type: 'wasm-binary'; bytes: ArrayBuffer }
  | { type: 'aec3-connect'; port?: MessagePort; latencySamples: number }
  | { type: 'aec3-failed'; message?: string }

export type FromProcessor =
  | ({ type: 'aec-fault'; message?: string; currentFrame?: number } & Omit<AecFault, 'message'>)
  | ({ type: 'diagnostics' } & AecDiagnostics)

/** Cancels one block of a fixed length. Samples run from −1 to 1. */
export type CancelBlock = (microphone: Float32Array, reference: Float32Array, cleaned: Float32Array) => void
