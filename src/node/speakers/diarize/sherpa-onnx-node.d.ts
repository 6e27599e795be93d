/** The package has no types. This is the part that we use. */
declare module 'sherpa-onnx-node' {
  interface ModelConfig {
    model: string
    numThreads: number
  }

  export interface DiarizationConfig {
    segmentation: { pyannote: { model: string }; numThreads: number }
    embedding: ModelConfig
    /**
     * `numClusters` is optional because the number of speakers is often not known, as for a
     * window.
     */
    clustering: { threshold: number; numClusters?: number }
    minDurationOn: number
    minDurationOff: number
  }

  interface OfflineSpeakerDiarization {
    /** Blocks until it is done. Times are in seconds. */
    process(samples: Float32Array): { start: number; end: number; speaker: number }[]
  }

  // The order counts: `acceptWaveform`, then `inputFinished`, and only then `isReady` and
  // `compute` on the extractor that made the stream.
  interface OnlineStream {
    acceptWaveform(wave: { samples: Float32Array; sampleRate: number }): void
    inputFinished(): void
  }

  interface SpeakerEmbeddingExtractor {
    createStream(): OnlineStream
    /**
     * False when the sound was too short for a vector. `compute` is called only after true.
     */
    isReady(stream: OnlineStream): boolean
    compute(stream: OnlineStream, enableExternalBuffer: boolean): Float32Array
  }

  const sherpa: {
    OfflineSpeakerDiarization: new (config: DiarizationConfig) => OfflineSpeakerDiarization
    SpeakerEmbeddingExtractor: new (config: ModelConfig) => SpeakerEmbeddingExtractor
    readWave(path: string): { samples: Float32Array; sampleRate: number }
  }
  // `loadSherpa` imports the package at run time and takes its `default`, so the constructors must
  // hang on this one object.
  export default sherpa
}
