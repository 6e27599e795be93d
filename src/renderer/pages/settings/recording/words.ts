import { defineWords } from '@renderer/lib/i18n/define'

export const recordingSettingsWords = defineWords('desktop', {
  settingsStartEngine: 'Starting a meeting',
  settingsStartEngineNote:
    'On this computer, the global shortcut and the tray start a meeting at once. On Cloud they wait for you to press Start.',
  settingsMicrophone: 'Microphone',
  settingsMicrophoneNote: 'The one that your meetings record.',
  settingsSpokenLanguage: 'Spoken language',
  settingsSpokenLanguageNote:
    '{isAuto, select, true {A meeting starts with the language of your last one.} other {A meeting starts with this language.}} You can change it before each one.',
  settingsSyncVideo: 'Screen videos in the cloud',
  settingsSyncVideoNote:
    'When a meeting on this computer goes to the cloud with its screen video, a smaller copy is sent. The original stays here.',
  settingsSyncVideoQuality: 'Size of the copy',
  settingsSyncVideoRecommended: 'Recommended',
  settingsSyncVideoRecommendedDesc: 'Sharp text and smooth motion.',
  settingsSyncVideoSmaller: 'Smaller',
  settingsSyncVideoSmallerDesc: 'Sharp text, and motion is less smooth.',
  settingsSyncVideoSmallest: 'Smallest',
  settingsSyncVideoSmallestDesc: 'For slides and documents. Motion is choppy, and small text a little softer.',
  settingsSyncVideoPrecompress: 'Make the copy soon after each meeting',
  settingsSyncVideoPrecompressDesc:
    'Your computer does this when it has nothing else to do, so the upload starts sooner.',
})
