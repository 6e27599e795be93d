/*
 * Seeds `offline_meeting_stt_model` with 'whisper-small', the model's name as text.
 */
import { type Migration, seedSettings } from '../migration'

export default {
  version: 80,
  name: 'offline_meeting_stt_model',
  sql: seedSettings({ offline_meeting_stt_model: 'whisper-small' }),
} satisfies Migration
