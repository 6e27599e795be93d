import { defineWords } from '@renderer/lib/i18n/define'

export const recordingSettingsWords = defineWords('desktop', {
  settingsStartEngine: 'Starting a meeting',
  settingsStartEngineNote:
    'On this computer, the global shortcut and the tray start a meeting at once. On Cloud they wait for you to press Start.',
  settingsMicrophone: 'Microphone',
  settingsMicrophoneNote: 'The one that your meetings record.',
  settingsSpokenLanguage: 'Spoken language',
  settingsSpokenLanguageNote: 'A meeting starts with this language. You can change it before each one.',
})
