/** The settings of this computer. A new key goes into the file of its subject; only a new subject is listed here. */

import type { AccountSettings } from './account'
import type { AppSettings } from './app'
import type { EngineSettings } from './engines'
import type { LanguageModelSettings } from './language-model'
import type { LocalModeSettings } from './local-mode'
import type { ModelSettings } from './models'
import type { RecordingSettings } from './recording'
import type { SpeakerSettings } from './speakers'

interface Settings
  extends AppSettings,
    AccountSettings,
    EngineSettings,
    ModelSettings,
    LanguageModelSettings,
    SpeakerSettings,
    LocalModeSettings,
    RecordingSettings {}

export type SettingKey = keyof Settings

/** What may be written; the empty text clears a setting. A read can return any text, from an older version. */
export type SettingValue<Key extends SettingKey> = Settings[Key] | ''

export type StoredSettings = Partial<Record<SettingKey, string>>
