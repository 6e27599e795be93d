import type { Flag, NumberText } from './values'

/** Telling speakers apart on this computer. */
export interface SpeakerSettings {
  /** A model id. While it is unset, the default may be upgraded. */
  speaker_embedding_model: string
  speaker_embedding_auto_upgrade: 'done'
  /** Measured: how long finding the speakers takes for a minute of sound. */
  speakers_ms_per_audio_min: NumberText
  live_speaker_labels: Flag
  /** A model id; unset means automatic. */
  live_speaker_model: string
}
