import { defineWords } from '@renderer/lib/i18n/define'

export const shortcutSettingsWords = defineWords('settings', {
  shortcutsEverywhere: 'Everywhere',
  shortcutsEverywhereNote: 'The first one also works while another application is in front.',
  shortcutsPlacesNote: 'The main places, by number.',
  shortcutsMeeting: 'In a meeting',
  shortcutsMeetingNote: 'While it records.',
  shortcutMeetingAsk: 'Ask about the meeting',
  shortcutMeetingEnhance: 'Stop and have the notes written up',
  shortcutMeetingSave: 'Stop and save as it is',
  shortcutMeetingDiscard: 'Discard the recording',
  shortcutsReader: 'In an open recording',
  shortcutsReaderNote: 'They rest while you write.',
})
