/** The package has no types. This is the part that we use. */
declare module 'sherpa-onnx-node' {
  export interface ModelConfig {
    model: string
    numThreads: number
  }

  export interface DiarizationConfig {
    segmentation: { pyannote: { model: string }; numThreads: number }
    embedding: ModelConfig
    clustering: { threshold: number; numClusters?: number }
    minDurationOn: number
    minDurationOff: number
  }

  export interface OfflineSpeakerDiarization {
    /** Blocks until it is done. Times are in seconds. */
    process(samples: Float32Array): { start: number; end: number; speaker: number }[]
  }

  export interface OnlineStream {
    acceptWaveform(wave: { samples: Float32Array; sampleRate: number }): void
    inputFinished(): void
  }

  export interface SpeakerEmbeddingExtractor {
    dim: number
    createStream(): OnlineStream
    isReady(stream: OnlineStream): boolean
    compute(stream: OnlineStream, enableExternalBuffer: boolean): Float32Array
  }

  export interface OnlineRecognizerConfig {
    featConfig: { sampleRate: number; featureDim: number }
    modelConfig: {
      transducer: { encoder: string; decoder: string; joiner: string }
      tokens: string
      numThreads: number
      provider: 'cpu'
    }
    decodingMethod: 'greedy_search'
    enableEndpoint: boolean
    rule1MinTrailingSilence: number
    rule2MinTrailingSilence: number
    rule3MinUtteranceLength: number
  }

  export interface OnlineRecognizer {
    createStream(): OnlineStream
    isReady(stream: OnlineStream): boolean
    decode(stream: OnlineStream): void
    isEndpoint(stream: OnlineStream): boolean
    reset(stream: OnlineStream): void
    /** `timestamps` has the start of each token, in seconds after `start_time`, which is the latest reset. */
    getResult(stream: OnlineStream): { text: string; start_time: number; timestamps: number[] }
  }

  /** Takes 512 samples at a time. */
  export interface Vad {
    acceptWaveform(samples: Float32Array): void
    isDetected(): boolean
    isEmpty(): boolean
    pop(): void
    reset(): void
  }

  export interface VadConfig {
    sileroVad: {
      model: string
      threshold: number
      minSilenceDuration: number
      minSpeechDuration: number
      windowSize: number
      maxSpeechDuration: number
    }
    sampleRate: number
    numThreads: number
  }

  const sherpa: {
    OnlineRecognizer: new (config: OnlineRecognizerConfig) => OnlineRecognizer
    OfflineSpeakerDiarization: new (config: DiarizationConfig) => OfflineSpeakerDiarization
    SpeakerEmbeddingExtractor: new (config: ModelConfig) => SpeakerEmbeddingExtractor
    Vad: new (config: VadConfig, bufferSeconds: number) => Vad
    readWave(path: string): { samples: Float32Array; sampleRate: number }
  }
  export default sherpa
}
