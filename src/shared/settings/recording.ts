import type { Flag } from './values'

/** Capturing sound and the screen. */
export interface RecordingSettings {
  aec_enabled: Flag
  aec_algorithm: 'nlms-dtd' | 'speex-mdf'
  /** Minutes without speech until a cloud recording pauses itself; 0 for never. */
  recording_idle_limit_min: `${number}`
  /** In pixels, by user id. */
  [key: `ask_text_size:${string}`]: `${number}`
  /** Tells the person when the call's application has closed and nobody speaks. On unless "false". */
  meeting_auto_end: Flag
}
