/** The pinned versions and files that the application and the cloud service must agree on. */

/** The whisper.cpp that set-up builds for Linux (`scripts/engine/recipe.mjs`). */
export const WHISPER_CPP_LINUX_VERSION = 'v1.9.1'

export const YTDLP_VERSION = '2026.11.23'

interface PublishedFile {
  name: string
  url: string
  sizeBytes: number
  sha256: string
}

/** The voice-activity model for whisper.cpp. */
export const SILERO_GGML: PublishedFile = {
  name: 'ggml-silero-v6.2.0.bin',
  url: 'https://huggingface.co/ggml-org/whisper-vad/resolve/9ffd54a1e1ee413ddf265af9913beaf518d1639b/ggml-silero-v6.2.0.bin',
  sizeBytes: 885_098,
  sha256: '2aa269b785eeb53a82983a20501ddf7c1d9c48e33ab63a41391ac6c9f7fb6987',
}

/** The voice-activity model for sherpa-onnx. */
export const SILERO_ONNX: PublishedFile = {
  name: 'silero_vad.onnx',
  url: 'https://raw.githubusercontent.com/snakers4/silero-vad/v6.2.1/src/silero_vad/data/silero_vad.onnx',
  sizeBytes: 2_327_524,
  sha256: '1a153a22f4509e292a94e67d6f9b85e8deb25b4988682b7e174c65279d8788e3',
}
