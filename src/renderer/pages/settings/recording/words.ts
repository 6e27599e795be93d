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
  recordingLanguageNote: 'This is what people speak, not the language of menus and buttons.',
  settingsDefaultLanguageNote: 'Live, Quorvel writes down {count, plural, one {# language} other {# languages}}.',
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

  settingsDetection: 'Noticing calls',
  settingsDetectionNote: 'When a call begins, Quorvel offers to record it. It never starts by itself because of this.',
  settingsDuringMeeting: 'During a meeting',
  settingsIdleLimit: 'Pause when nobody speaks',
  settingsIdleLimitNote: 'For meetings on Cloud. You are told before, and the recording goes on when you press Resume.',
  settingsIdleLimitName: '{minutes, plural, =0 {Never} one {After # minute} other {After # minutes}}',
  settingsLengthLimit: 'Pause a long recording',
  settingsLengthLimitNote: 'In case it was forgotten. It goes on when you press Resume.',
  settingsLengthLimitName: '{hours, plural, =0 {No limit} one {After # hour} other {After # hours}}',
  settingsAutoEnd: 'Tell me when the call has ended',
  settingsAutoEndNote: 'In case the recording was forgotten.',
  settingsAec: 'Remove echo',
  settingsAecNote:
    "Takes the sound of your speakers out of the microphone, so that nobody's words stand there twice. It holds from the next recording.",
  settingsAecTipHeadphones: 'With headphones there is no echo at all, and your voice sounds best.',
  settingsAecTipWindows:
    'On Windows, turn off “Audio enhancements” for your microphone in the sound settings, or its sound is filtered twice.',
  settingsAecTipVendor:
    'Some computers come with a program that removes noise. If voices sound thin or break off, turn that program off.',

  settingsScreenRecording: 'Sound of screen recordings',
  settingsScreenRecordingNote: 'It holds from the next recording.',
  settingsScreenLevel: 'Even out the volume',
  settingsScreenLevelNote: 'Quiet videos and calls get louder, and loud ones quieter.',
  settingsScreenBalanceAuto: 'Keep my voice as loud as the rest',
  settingsScreenBalanceAutoNote: 'The microphone is evened out, too.',
  settingsScreenBalance: 'Balance',
  settingsScreenBalanceName:
    '{value, select, -10 {My voice much louder} -5 {My voice louder} 5 {The computer louder} 10 {The computer much louder} other {Both the same}}',
  settingsScreenshotText: 'Find words on screenshots',
  settingsScreenshotTextNote: 'This computer reads them when nothing records, and Search then finds your slides.',

  settingsCaptions: 'Live captions',
  settingsCaptionsNote: 'How the window with the captions looks. It changes at once, also while it is open.',
  settingsCaptionsSample: 'Captions look like this.',
  settingsCaptionsSize: 'Size of the text',
  settingsCaptionsPixels: '{size} px',
  settingsCaptionsOpacity: 'Opacity',
  settingsCaptionsOpacityNote: 'With less, you see what is behind.',
  settingsCaptionsPercent: '{percent}%',
  settingsCaptionsTheme: 'Colours',
  settingsCaptionsThemeName: '{theme, select, light {Dark on light} other {Light on dark}}',
  settingsCaptionsFlow: 'Words appear',
  settingsCaptionsFlowNote: 'Short phrases come a little later, and no longer change.',
  settingsCaptionsFlowName: '{flow, select, lines {In short phrases} other {One by one}}',

  settingsGpu: 'Draw with the graphics card',
  settingsGpuNote: 'Turn this off if the window flickers or screen recordings come out black.',
  settingsGpuInUse:
    '{gpuInUse, select, gpu {The graphics card draws the application right now.} software {The processor draws the application right now.} other {It is not known yet what draws the application right now.}}',
  settingsGpuAfterRestart: 'The change holds after a restart',
  settingsGpuRestart: 'Restart now',
  settingsGpuSaveFailed: 'This computer could not store the change',
  settingsGpuRestartFailed: 'Quorvel could not restart. Quit it, and open it again.',

  settingsCalendar: 'Calendars',
  settingsCalendarNote: 'Which of them Quorvel shows.',
  settingsCalendarNone: 'No calendar is connected.',
  settingsCalendarConnect: 'Connect a calendar',
  settingsCalendarPrimary: '{name} (main calendar)',
  settingsCalendarVisibilityFailed: 'The calendar was not changed. You may be offline.',
  settingsCalendarOutlookDenied: 'Outlook does not let Quorvel see your calendars. Connect it again.',
  settingsCalendarGoogleMissing: 'Google has not been allowed to show your calendars. Connect it again, and tick them.',
  settingsCalendarReminder: 'Remind me of meetings',
  settingsCalendarReminderName: '{minutes, plural, =0 {Never} one {# minute before} other {# minutes before}}',
  settingsCalendarInTray: 'Show the next meetings in the tray',
  settingsCalendarTrayCount: 'Meetings in the tray',
  settingsCalendarTrayCountName: '{count, plural, one {The next one} other {The next #}}',

  settingsRetention: 'How long things are kept',
  settingsRetentionTrash: 'What you delete stays in the Trash for {days} days.',
  settingsRetentionCopies:
    'A recording for the cloud also has a copy here until the cloud has it. After that, it goes within {days} days.',

  settingsKeptBackups: 'Kept copies',
  settingsKeptBackupsNote: 'Recordings of which you have chosen to keep a copy on this computer.',
  settingsKeptBackupRelease: 'Stop keeping',
  settingsKeptBackupReleased: 'The copy goes once the recording is safe in the cloud',
  settingsKeptBackupFailed: 'The copy is still kept. Try again.',
})
