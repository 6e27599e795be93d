import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const frameWords = defineWords('desktop', {
  ...placeWords.messages,

  skipToPage: 'Skip to the page',

  sidebarDropped: 'Added {count, plural, one {# recording} other {# recordings}} to {name}',
  sidebarDropFailed: 'Not all were added to {name}. Please try again.',
  sidebarLabel: 'Main',
  sidebarWiden: 'Show the whole sidebar',
  sidebarNarrow: 'Show icons only',
  sidebarTranscripts: 'Recordings',
  sidebarCalendar: 'Calendar',
  v2ShellAskHint: 'Your chats',
  v2ShellSuggestionsWaiting: '{count, plural, one {# suggestion} other {# suggestions}} waiting',
  v2ShellHelp: 'Help',

  newMenu: 'New',
  newMenuRecord: 'Record a meeting',
  newMenuScreen: 'Record the screen',
  newMenuUpload: 'Upload a file',
  newMenuLink: 'Paste a link',
  newMenuCloud: 'From cloud storage',

  userMenuAccount: 'Account',
  userMenuShowLocalMode: 'Show Local Mode',
  userMenuSignOut: 'Sign out',
  quit: 'Quit',

  searchOpen: 'Search',
  searchPlaces: 'Go to',

  findLabel: 'Find on this page',
  findCount: '{current} of {total}',
  findNext: 'Next match',
  findPrevious: 'Previous match',
  findClose: 'Close the find bar',

  helpPanelOnItsWay: 'This part of Quorvel is still on its way.',
  helpCenterWhatItDoes: 'Quorvel keeps your meetings in words, so that you can read, search and share what was said.',
  helpCenterTipSearch: 'Search takes you to any page or recording. On this computer it also finds what was said.',
  helpCenterTipSettings: 'Your language and your look are in Settings.',
  helpCenterTipClose: 'Closing the window leaves Quorvel running. Start it again to bring the window back.',
  helpTranscriptsWhatItDoes: 'The recordings of your account and those kept only on this computer, in one list.',
  helpTranscriptsTipViews: 'The sidebar narrows the list to meetings, to uploads and links, or to this computer.',
  helpTranscriptsTipOffline: 'Without a connection you see the list as it was last time.',
  helpPromptsWhatItDoes: 'Prompts are questions you keep, to ask them again about any recording.',
  helpAiChatWhatItDoes: 'Ask answers questions from your recordings and shows where it was said.',
  helpCalendarWhatItDoes: 'Calendar shows your week, and which meetings have a recording.',
  helpRecordWhatItDoes: 'Record takes down a meeting or your own voice, and writes along.',
  helpRecordTipEngine: 'Choose This computer before you start, and the sound is transcribed here.',
  helpRecordTipShortcut: 'With This computer chosen, the global shortcut starts a meeting at once.',
  helpScreenTitle: 'Screen recordings',
  helpScreenWhatItDoes: 'Here you look over a screen recording before you save it or send it to be transcribed.',
  helpScreenTipTrim: 'Trim cuts off the start and the end. Play to a moment, then choose Start here or End here.',
  helpScreenTipShots: 'Screenshots can be cropped, and saved one by one or all together.',
  helpScreenTipSend:
    'Nothing leaves this computer before you choose who transcribes it. You can also save it as a file.',
  helpScreenTipKeys: 'Space plays and pauses. Esc takes you a step back.',
  helpTranscribeWhatItDoes: 'Transcribe turns a sound or video file, or a link, into text.',
  helpIntegrationsWhatItDoes: 'Connected apps bring your calendar and your cloud storage into Quorvel.',

  helpReplayWelcome: 'Replay the welcome',
  helpContactSupport: 'Contact support',
  helpSupportUnread: '{count, plural, one {# unread reply} other {# unread replies}}',
})

/** Of what the main process draws itself. */
export const overlayWords = defineWords('desktop', {
  v2ShellSettings: placeWords.messages.v2ShellSettings,

  v2OverlayBarTitle: '{platform}: {title}',
  v2OverlayBarPlatformOnly: '{platform} has started',
  v2OverlayBarFromCalendar: 'From your calendar',
  v2OverlayBarFilesInto: 'From your calendar. Goes to {collection}',
  v2OverlayBarNotOnCalendar: 'Not on your calendar',
  v2OverlayBarRecord: 'Record',
  v2OverlayBarDismiss: 'Not this call',

  v2OverlayTrayShow: 'Open Quorvel',
  v2OverlayTrayStopTime: 'Stop recording ({time})',
  meetingControlsStopRecording: 'Stop recording',
  recordStartRecording: 'Record a meeting',
  v2OverlayTrayUpNext: 'Up next',
  v2OverlayTrayNoUpcoming: 'No meetings coming up',
  v2OverlayTrayQuickNote: 'Quick note',
  v2OverlayTrayCheckUpdates: 'Check for updates',
  aboutTitle: 'About Quorvel',
  v2OverlayTrayQuit: 'Quit',
  navBack: 'Back',
  navForward: 'Forward',
  windowResetSize: 'Reset Window Size',
})
