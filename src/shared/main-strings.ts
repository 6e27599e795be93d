/**
 * The texts that the main process shows itself (menus, tray, dialogs), in English. The main window's page
 * publishes them in the person's language. `{name}` stands for a value.
 */
export const DEFAULT_MAIN_STRINGS = {
  timeNow: 'now',
  timeInMinutes: 'in {count} min',
  timeInHours: 'in {count} h',
  timeInHoursMinutes: 'in {hours} h {minutes} min',

  recoverableMeetingTitle: 'A meeting was interrupted',
  recoverableMeetingBody: 'Its sound and your notes are safe on this computer. Open Quorvel to recover it.',

  meetingNoticedTitle: '{platform} has started',
  meetingNoticedDetail: 'Quorvel can write it down for you.',
  meetingNoticedTakeNotes: 'Take Notes',
  meetingNoticedDismiss: 'Dismiss',
  calendarReminderBody: 'Starts {when}. Click to record it.',

  translationReadyTitle: 'Your translation is ready',
  transcriptChangedTitle: 'Your transcript is ready',
  transcriptNotChangedTitle: 'A transcript could not be changed',
  clickToOpenTranscript: 'Click to open it.',

  trayTooltipRecording: 'Recording',
  trayTooltipFinalizing: 'Saving your meeting',
  trayTooltipFinalizingPercent: 'Saving your meeting ({percent}%)',
  trayTooltipSafeToClose: 'You can close the window',
  traySyncFailureOne: '{count} recording could not sync',
  traySyncFailureOther: '{count, plural, one {# recording} other {# recordings}} could not sync',
  trayShow: 'Open Quorvel',
  trayRecord: 'Record a meeting',
  trayStop: 'Stop recording',
  trayQuickNote: 'Quick note',
  trayUpNext: 'Up next',
  trayNoUpcoming: 'No meetings coming up',
  traySettings: 'Settings',
  trayCheckUpdates: 'Check for updates',
  trayQuit: 'Quit',

  dialogOk: 'OK',
  dialogCancel: 'Cancel',
  dialogClose: 'Close',

  pickerSave: 'Save',
  pickerOpen: 'Open',
  pickerChooseFolder: 'Choose folder',
  pickerFileName: 'Name',
  pickerGoUp: 'Go up one folder',
  pickerUnreadable: 'That folder cannot be opened.',
  pickerUnwritable: 'Nothing can be saved there. Choose another folder.',
  pickerMissing: 'That file cannot be opened. Choose another one.',
  replaceFileMessage: 'Replace {name}?',
  replaceFileDetail: 'A file with this name is already in the folder. What it holds now cannot be brought back.',
  replaceFile: 'Replace',
  keepFile: 'Keep it',
  downloadNotSaved: '{name} was not saved',
  downloadBrokeOff: 'The download broke off. Check your connection and that the disk has room, then try again.',
  chooseMediaFile: 'Choose an audio or video file',
  modelsFolderPickerTitle: 'Choose a folder for the models',

  cloudRepairedMessage: 'Your account data was repaired',
  cloudRepairedDetail: 'It was damaged, but all of it could be read. The damaged file is kept in {folder}.',
  cloudRepairedInPartDetail:
    'Recordings on this computer are not affected. You may have to sign in again, and parts of your cloud library may be missing. What was left of the damaged data is kept in {folder}.',
  cloudUnavailableMessage: 'Quorvel’s cloud service cannot start',
  cloudUnavailableDetail:
    'Recordings on this computer are not affected, but nobody can sign in. Check that {folder} is a folder that you can write to and that the disk has room, then start Quorvel again.',
  cloudNewerDataDetail:
    'Your account was last used with a newer version of Quorvel. Install the newest version. Leave {folder} as it is: your account is in it.',

  updateAvailableTitle: 'There is an update',
  updateAvailableMessage: 'Quorvel {version} is available.',
  updateReadyNotice: 'Quorvel {version} starts the next time you open it.',
  updateWaitsForMeeting: 'Quorvel can restart for it as soon as your meeting is saved.',
  updateRestartNow: 'Restart now',
  updateLater: 'Later',
  updateFailedTitle: 'The update check failed',
  updateFailedMessage: 'Quorvel could not check for updates: {error}',
  updateOtherCopyTitle: 'This copy does not update itself',
  updateOtherCopyMessage: 'Updates for this copy of Quorvel come from where you installed it.',
  noUpdatesTitle: 'Quorvel is up to date',
  noUpdatesMessage: 'Version {version} is the newest.',

  recordingInProgressTitle: 'A recording is running',
  quitRecordingMessage: 'Quit while recording?',
  quitRecordingDetail: 'Quitting ends the recording. What was recorded so far is safe.',
  unsavedSoundTitle: 'A recording is not saved',
  quitUnsavedSoundMessage: 'Quit and lose part of it?',
  quitUnsavedSoundDetail:
    'The disk was full, so part of the recording is only in the open window. Free some space and save it first.',
  quitAnyway: 'Quit anyway',
  closeRecordingMessage: 'Close the window while recording?',
  closeRecordingDetail: 'The recording goes on while the window is away.',
  closePanelDetail: 'Closing ends the recording. What was recorded so far is safe.',
  closeAnyway: 'Close anyway',
  minimizeToTray: 'Minimise to tray',
  minimizeWindow: 'Minimise',

  nothingSavedMessage: 'Quorvel cannot save anything now',
  diskFullDetail: 'The disk is full. Free some space on the one that holds {folder}.',

  splashRepairing: 'Repairing your library: {count, plural, one {# entry} other {# entries}} saved',
  splashIndexing: 'Preparing search: {percent}%',

  pageStuckTitle: 'Quorvel is not responding',
  pageStuckMessage: 'This window has stopped responding',
  pageStuckDetail: 'You can give it more time, or load it again. What is saved stays saved.',
  pageStuckRecordingDetail: 'You can give it more time. Loading it again ends the running recording.',
  pageStuckWait: 'Wait',
  pageBrokenTitle: 'Quorvel ran into a problem',
  pageBrokenMessage: 'This window keeps stopping',
  pageBrokenDetail: 'What is saved stays saved. If it happens again, the computer may be short of memory.',
  pageReload: 'Load again',

  signInDoneTitle: 'You are signed in',
  signInDoneMessage: 'You can close this tab and return to Quorvel.',
  signInFailedTitle: 'You are not signed in',
  signInStaleMessage: 'This sign-in is no longer open. Return to Quorvel and start again.',

  screenNotWrittenTitle: 'Part of your screen recording is missing',
  screenNotWrittenMessage: 'It could not be written to the disk. Free some space: the recording goes on.',
  screenPictureLostTitle: 'Your screen recording has no picture right now',
  screenPictureLostMessage: 'Windows shows no screen while it is locked, for example. The sound is still recorded.',

  saveFileTitle: 'Save file',
  saveRecordingTitle: 'Save recording',
  videoFiles: 'Video',
  audioFiles: 'Audio',
  allFiles: 'All files',
  saveHere: 'Save here',
  chooseScreenshotsFolder: 'Choose a folder for the screenshots',
  saveVideoButton: 'Save video',
  mp4VideoFilter: 'MP4 video',
  videoFileName: 'Screen recording {date} {time}',

  menuAbout: 'About Quorvel',
  menuSettings: 'Settings',
  menuCheckUpdates: 'Check for Updates',
  menuQuit: 'Quit Quorvel',
  menuBack: 'Back',
  menuForward: 'Forward',
  menuResetWindowSize: 'Reset Window Size',
  menuServices: 'Services',
  menuHide: 'Hide Quorvel',
  menuHideOthers: 'Hide Others',
  menuShowAll: 'Show All',
  menuFile: 'File',
  menuCloseWindow: 'Close Window',
  menuEdit: 'Edit',
  menuUndo: 'Undo',
  menuRedo: 'Redo',
  menuCut: 'Cut',
  menuCopy: 'Copy',
  menuPaste: 'Paste',
  menuPasteAndMatchStyle: 'Paste and Match Style',
  menuDelete: 'Delete',
  menuSelectAll: 'Select All',
  menuSpeech: 'Speech',
  menuStartSpeaking: 'Start Speaking',
  menuStopSpeaking: 'Stop Speaking',
  menuView: 'View',
  menuActualSize: 'Actual Size',
  menuZoomIn: 'Zoom In',
  menuZoomOut: 'Zoom Out',
  menuToggleFullScreen: 'Toggle Full Screen',
  menuWindow: 'Window',
  menuMinimize: 'Minimize',
  menuZoom: 'Zoom',
  menuBringAllToFront: 'Bring All to Front',
}

/**
 * The set of valid keys is read off the object above, so adding a text there is enough to make its
 * key usable, and removing or renaming one turns typed uses of the old key into compile errors.
 * The values have the type `string` rather than their literal text, because the object is not
 * declared `as const`, so a text can be reworded without changing a type.
 */
export type MainStringKey = keyof typeof DEFAULT_MAIN_STRINGS
/**
 * A full table of texts in some language. `Record` makes every key required, so an object literal
 * of this type that lacks a text does not compile. The type checks only that a text is there, not
 * what is in it: one that drops or misspells `{minutes}` still compiles, so placeholders have to
 * be kept the same by hand.
 */
export type MainStrings = Record<MainStringKey, string>
/**
 * The names are not tied to the placeholders of a key, so the compiler accepts a call that forgets
 * `folder` or passes a name that the text does not use. In `fillMainString` a forgotten one stays
 * visible as `{folder}` and a spare one is ignored.
 */
export type MainStringValues = Record<string, string | number>

/**
 * `Object.keys` is typed as `string[]`, hence the cast, which holds because the object literal has
 * no keys besides those in the type. The list is made once, when the module loads, and follows the
 * order in which the texts are written above, since none of the keys looks like an integer.
 */
export const MAIN_STRING_KEYS = Object.keys(DEFAULT_MAIN_STRINGS) as MainStringKey[]

/** These are published as messages with their plural cases, because only the main process knows the count. */
export const COUNTED_MAIN_STRING_KEYS = ['splashRepairing', 'traySyncFailureOne', 'traySyncFailureOther'] as const

/**
 * The union of the entries in the array above. It depends on the `as const` there: without it the
 * array would be a `string[]` and this type would widen to plain `string`. The array itself is not
 * typed with `MainStringKey`, so when a counted text is renamed, its entry there has to be changed
 * too.
 */
export type CountedMainStringKey = (typeof COUNTED_MAIN_STRING_KEYS)[number]

/**
 * Code that is handed a `MainText` names a key and its values and gets a finished string, without
 * knowing which language it comes from. The values can be left out for a text without
 * placeholders, such as `trayQuit`.
 */
export type MainText = (key: MainStringKey, values?: MainStringValues) => string

/**
 * Reads the English table directly, whatever the person's language is. With `timeInHoursMinutes`
 * and `{ hours: 1, minutes: 5 }` it gives `in 1 h 5 min`. When the values are left out,
 * `undefined` is passed on, and the default parameter of `fillMainString` turns it into an empty
 * object.
 */
export const englishText: MainText = (key, values) => fillMainString(DEFAULT_MAIN_STRINGS[key], values)

/** Fills in one pass, so a value that looks like a placeholder stays as it is. */
export function fillMainString(template: string, values: MainStringValues = {}): string {
  // Only braces around nothing but word characters match, so `{count}` is filled while `{count,
  // plural, ...}` and `{# entry}` stay as written. `??` rather than `||` lets 0 and an empty
  // string through as real values; only a missing one leaves its placeholder in place. The
  // replacement is a function, so a `$&` inside a file name or an error text is inserted literally
  // instead of being read as a replacement pattern. Numbers go through `String`, without grouping:
  // 12000 reads `12000`.
  return template.replace(/\{(\w+)\}/g, (placeholder, name: string) => String(values[name] ?? placeholder))
}
