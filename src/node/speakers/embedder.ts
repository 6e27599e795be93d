/** Measures voices with sherpa-onnx. Only workers may import it: the calls block, and a bad model ends the process. */
import { errorMessage } from '@shared/errors'
import { unitVector } from '@shared/speakers/vectors'
import { SHERPA_SAMPLE_RATE } from './diarize/pcm-window'

export interface Embedder {
  /** The length of its vectors. */
  dim: number
  /** Returns the voice as a vector of length 1, or null when the sound is too short. */
  embed(samples: Float32Array): number[] | null
}

export async function createEmbedder(model: string, numThreads: number): Promise<Embedder> {
  const sherpa = await loadSherpa()
  const extractor = new sherpa.SpeakerEmbeddingExtractor({ model, numThreads })
  return {
    dim: extractor.dim,
    embed(samples) {
      if (samples.length === 0) return null
      const stream = extractor.createStream()
      stream.acceptWaveform({ samples, sampleRate: SHERPA_SAMPLE_RATE })
      stream.inputFinished()
      return extractor.isReady(stream) ? unitVector([...extractor.compute(stream, false)]) : null
    },
  }
}

export async function loadSherpa() {
  try {
    return (await import('sherpa-onnx-node')).default
  } catch (error) {
    throw new Error(`The speaker engine (sherpa-onnx-node) is missing. Install Quorvel again. ${errorMessage(error)}`)
  }
}

export function joinSamples(pieces: Float32Array[]): Float32Array {
  const joined = new Float32Array(pieces.reduce((total, { length }) => total + length, 0))
  let offset = 0
  for (const piece of pieces) {
    joined.set(piece, offset)
    offset += piece.length
  }
  return joined
}
