import type { DecodeHardware } from '../../whisper/decode-threads'

interface LanguageModelStatus {
  hasLoadedWorker(): boolean
  isLoadInFlight(): boolean
  isActive(): boolean
  isRoutedToCpuForLiveRecording(): boolean
}

export interface LiveDecoderNeeds {
  hardware: DecodeHardware
  /** The language model's runtime, which shares the graphics card with the live decodes. */
  llm: {
    arbiter: { beginLiveDecode(): () => void }
    slot: { peekGlobalOfflineLLMService(): LanguageModelStatus | null | undefined }
  }
}

/** Keeps the language model out of the way while `decode` runs. */
export async function asLiveDecode<Result>({ llm }: LiveDecoderNeeds, decode: () => Promise<Result>): Promise<Result> {
  const release = llm.arbiter.beginLiveDecode()
  try {
    return await decode()
  } finally {
    release()
  }
}
