import type { JsonText } from './values'

/** Which models are chosen, by id, and where their files are. */
export interface ModelSettings {
  offline_default_stt_model: string
  offline_meeting_stt_model: string
  offline_kroko_previous_live_model: string
  /** `cloud-default`, `local-qwen3-auto` or `local-<model id>`. */
  offline_default_ai_model: string
  offline_models_dir: string
  /** The paths that a move of the folder has left to delete. */
  offline_models_dir_cleanup: JsonText
  /** The user's response to the notice about a newer model. */
  [key: `llm_upgrade_notice:${string}`]: string
}
