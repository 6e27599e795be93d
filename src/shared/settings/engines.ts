import type { TranscriptionEngineChoice } from '../models/auto-engine'
import type { Flag, JsonText, NumberText } from './values'

/** Transcription on this computer. */
export interface EngineSettings {
  transcription_engine: TranscriptionEngineChoice
  /** A language code, or `auto`. */
  default_language: string
  /** A copy of the account's dictionary. */
  custom_vocabulary: JsonText
  /** This computer's older dictionary was added to the account's. */
  custom_vocabulary_account_synced: '1'
  /** What the account had no room for then, and whose it is. */
  custom_vocabulary_leftover: JsonText
  term_pack_vocabulary: JsonText
  /** Unset means the default for this computer. */
  offline_fast_mode: Flag
  vad_enabled: Flag
  local_batch_levelled_chunks: Flag
  local_decode_timeout_sec: NumberText
  local_transcribe_pace: JsonText
  final_transcript_pass_speed: JsonText
  cpu_threads_auto: Flag
  cpu_threads_manual: NumberText
  whisper_backend_active: 'cpu' | 'metal' | 'cuda' | 'vulkan' | 'unknown'
  whisper_engine_variant: 'auto' | 'cpu' | 'openblas' | 'cublas' | 'vulkan'
  whisper_force_cuda: Flag
  whisper_force_vulkan: Flag
  whisper_processors_auto: Flag
  whisper_processors_manual: NumberText
  whisper_speed_mode: 'fast' | 'accurate'
  whisper_live_decode_mode: 'warm-server-words' | 'warm-server-segments' | 'cold-cli-words' | 'cold-cli-segments'
  live_dtw_word_timestamps: Flag
  local_live_preview: 'auto' | 'on' | 'off'
  kroko_live_enabled: Flag
}
