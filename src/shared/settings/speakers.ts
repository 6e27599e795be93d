import type { Flag } from './values'

/** Telling speakers apart on this computer. */
export interface SpeakerSettings {
  /** A model id. While it is unset, the default may be upgraded. */
  speaker_embedding_model: string
  speaker_embedding_auto_upgrade: 'done'
  live_speaker_labels: Flag
  /** A model id; unset means automatic. */
  live_speaker_model: string
}
