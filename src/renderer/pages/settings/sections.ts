import type { MessageKey } from '@renderer/lib/i18n'
import type { ComponentType } from 'react'
import { AboutSection } from './about/AboutSection'
import { AppearanceCard } from './appearance/AppearanceCard'
import { GeneralSection } from './general/GeneralSection'
import { LocalModeTab } from './local-mode/LocalModeTab'
import { LOCAL_MODE_SECTIONS } from './local-mode/pages'
import { NotificationsCard } from './notifications/NotificationsCard'
import { RecordingSection } from './recording/RecordingSection'
import type { settingsWords } from './words'

export type SettingsSection = {
  /** The value of `?section=` that opens it. */
  id: string
  /** Further values that links use for it. */
  aliases?: string[]
  name: MessageKey<typeof settingsWords>
} & ({ Content: ComponentType } | { coming: MessageKey<typeof settingsWords> })

const GENERAL: SettingsSection = { id: 'general', name: 'general', Content: GeneralSection }

export const SETTINGS_SECTIONS: SettingsSection[] = [
  GENERAL,
  { id: 'recording', aliases: ['dictionary'], name: 'recording', Content: RecordingSection },
  { id: 'appearance', name: 'appearance', Content: AppearanceCard },
  {
    id: 'local',
    aliases: ['offline', 'overview', ...Object.values(LOCAL_MODE_SECTIONS)],
    name: 'localMode',
    Content: LocalModeTab,
  },
  { id: 'connected', name: 'connectedApps', coming: 'connectedAppsComing' },
  { id: 'notifications', name: 'notifications', Content: NotificationsCard },
  { id: 'privacy', name: 'privacy', coming: 'privacyComing' },
  { id: 'shortcuts', name: 'shortcuts', coming: 'shortcutsComing' },
  { id: 'about', name: 'about', Content: AboutSection },
]

export function findSection(parameter: string | null): SettingsSection {
  return (
    SETTINGS_SECTIONS.find(({ id, aliases = [] }) => [id, ...aliases].some((name) => name === parameter)) ?? GENERAL
  )
}
