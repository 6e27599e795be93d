import type { SyncVideoQuality } from '../recordings/sync-video'
import type { Flag, JsonText } from './values'

/** Capturing sound and the screen. */
export interface RecordingSettings {
  aec_enabled: Flag
  aec_algorithm: 'nlms-dtd' | 'speex-mdf'
  /** What captures the computer's sound on Windows. */
  system_audio_capture: 'fallback' | 'chromium' | 'process' | 'communications' | 'auto'
  /** The computer's sound in a screen recording is levelled unless "false", and with it the microphone. */
  screen_recording_audio_normalize: Flag
  screen_recording_auto_balance: Flag
  /** From −10, for a louder microphone, to 10, for louder computer sound. */
  screen_recording_system_mic_balance: `${number}`
  /** Of computer sound that is not levelled, in dB. */
  screen_recording_system_gain_db: `${number}`
  /** What a leveler steers toward, and how far it may raise the sound for that, in dB. */
  system_loudness_target_db: `${number}`
  system_loudness_max_gain_db: `${number}`
  /** Minutes without speech until a cloud recording pauses itself; 0 for never. */
  recording_idle_limit_min: `${number}`
  /** Minutes of sound after which a recording pauses itself. Without it there is no limit. */
  recording_max_duration_min: `${number}`
  /** In pixels, by user id. */
  [key: `ask_text_size:${string}`]: `${number}`
  /** Tells the person when the call's application has closed and nobody speaks. On unless "false". */
  meeting_auto_end: Flag
  /** A call of that program, such as `detect_zoom`, is offered to be recorded unless "false". */
  [key: `detect_${string}`]: Flag
  /** Place and look of the captions. */
  live_captions_window: JsonText
  /** The text in screenshots is read unless "false". */
  screenshot_text_enabled: Flag
  /** How small the copy of a meeting's screen video is that goes to the cloud. */
  sync_video_quality: SyncVideoQuality
  /** The smaller copy of a video is made soon after the meeting, or with "false" when it is sent. */
  sync_video_precompress: Flag
}
