import type { SyncLevel } from '../recordings/levels'
import type { Flag } from './values'

/** What is done on this computer, and what goes to the cloud. */
export interface LocalModeSettings {
  show_local_mode: Flag
  live_local_mode_default: Flag
  local_mode_cloud_fallback_declined: Flag
  local_recordings_ai: 'this-computer' | 'cloud'
  offline_default_sync_level: SyncLevel
  local_keep_ask_pending: Flag
  local_summary_after_meeting: Flag
  local_cloud_check_after_meeting: Flag
  local_notify_when_ready: Flag
}
