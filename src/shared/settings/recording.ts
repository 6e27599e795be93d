import type { Flag } from './values'

/** Capturing sound and the screen. */
export interface RecordingSettings {
  aec_enabled: Flag
  aec_algorithm: 'nlms-dtd' | 'speex-mdf'
}
