/*
 * Defines two sets of messages, both under 'desktop': one for the frame around the pages, with its
 * sidebar, menus, find bar and help, and one for the tray, the recording prompt and the like. Both
 * draw on `placeWords.messages`. The first takes that set whole and the second a single entry, so
 * a place is reworded there and both follow.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

/**
 * The spread comes first, so a key below that has the same name as a place's would replace it. The
 * names in braces are a contract with the callers: rename one here and the value they pass no
 * longer finds its slot. In a plural, `#` stands for the count: with `count` 1 and `name` 'Work',
 * `sidebarDropped` reads 'Added 1 recording to Work', and with 3 it reads 'Added 3 recordings to
 * Work'.
 */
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

  helpScreenTitle: 'Screen recordings',
  helpMeetingTitle: 'Your meeting',
  helpSupportTitle: 'Your questions',

  helpReplayWelcome: 'Replay the welcome',
  helpContactSupport: 'Contact support',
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
