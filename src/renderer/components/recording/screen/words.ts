/*
 * Holds the English texts of the screen recording tab: choosing a source, the options, the running
 * recording, its live text, the question about an unsaved recording and the list of recent ones.
 * Components look a text up by its key and fill in the placeholders. The tests of the tab find
 * buttons and messages by their wording, such as Record or Keep it and record, so a changed text
 * can need a changed test.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Names in braces are filled in by the caller and must keep their spelling: name, free, length,
 * sound and lines. The two select texts choose a sentence by value. A sound of microphone gives
 * "Records the picture and your microphone.", and a value without a branch of its own falls to
 * other, which here means no sound. For the picture quality, other is the text for 480p, so a
 * newly added quality needs its own branch or it is shown as 480p. The length is put in as
 * finished text, such as 12:34, and free as a number of gigabytes.
 */
export const screenTabWords = defineWords('desktop', {
  screenSourceNone: 'Choose a screen or a window',
  screenSourceNoneHint: 'Only what you choose is recorded.',
  screenSourceChange: 'Change',
  screenSourceScreen: 'Whole screen',
  screenSourceWindow: 'Window',

  screenRecord: 'Record',
  screenRecordHint:
    '{sound, select, both {Records the picture, your microphone and everything the computer plays.} microphone {Records the picture and your microphone.} system {Records the picture and everything the computer plays.} other {Records the picture without sound.}}',
  screenEngineLegend: 'Where it is transcribed afterwards',
  screenEngineCloudNote: 'You send it when you have looked at it.',
  screenEngineLocalNote: 'Transcribed here when you have looked at it.',
  localNotReadyDownloading: 'Still downloading',
  localNotReadyNoEngine: 'Set up with one download',
  v2StartLocalReady: 'Ready',

  screenOptions: 'Options',
  screenOptionMicrophone: 'Microphone',
  screenOptionSystem: 'Computer’s sound',
  screenOptionSystemNote: 'Everything the computer plays',
  screenOptionAutoShots: 'Screenshots',
  screenOptionAutoShotsNote: 'Take one by itself when the picture changes',
  screenOptionQuality: 'Picture',
  screenOptionQualityValue:
    '{lines, select, 4k {4K, for fine print} 1080p {1080p} 720p {720p} other {480p, the smallest file}}',
  screenOptionCollections: 'Collections',
  screenOptionLanguage: 'Spoken language',

  screenLevel: 'Sound level',
  screenPause: 'Pause',
  screenResume: 'Resume',
  screenStop: 'Stop',
  screenShot: 'Screenshot',
  screenShotFailed: 'There was no picture to take. Try again in a moment.',
  screenShotsNone: 'Screenshots you take appear here.',
  screenPausedLine: 'Paused. Nothing is being recorded.',
  screenRecordingLine: 'Recording {name}',
  screenFinishing: 'Finishing the recording',
  screenFinishingBody: 'Everything is on this computer already. It opens as soon as it can be played.',

  screenLiveTitle: 'What is being said',
  screenLiveYou: 'You',
  screenLiveStarting: 'Getting the live text ready',
  screenLiveListening: 'Words appear here as they are spoken.',
  screenLiveAside: 'Everything is still recorded, and can be transcribed afterwards.',
  screenLiveUnavailable: 'No live text for this recording. It can be transcribed afterwards.',

  screenRecLowDisk: '{free} GB are free on this disk. A long recording may not fit.',

  screenUnsavedTitle: 'Your last recording is only here',
  screenUnsavedBody:
    'It was neither sent nor transcribed yet. If you record now, you still find it under Recent recordings.',
  screenUnsavedOpen: 'Open it',
  screenUnsavedRecord: 'Keep it and record',
  screenUnsavedDiscard: 'Discard it',
  screenDiscardTitle: 'Discard this recording?',
  screenDiscardBody: 'Its {length} of picture and sound and its screenshots can’t be brought back.',
  screenDiscardConfirm: 'Discard',
  screenDiscardFailed: 'The recording was not discarded.',

  screenRecent: 'Recent recordings',
  screenSessionName: 'Screen recording',
  screenSessionOfMeeting: 'Video of a meeting',
  screenSessionJustNow: 'just now',
  screenSessionStatusRecording: 'Recording',
  screenSessionStatusOnComputer: 'Transcribed here',
  screenSessionStatusReady: 'Ready to edit',
  screenSessionStatusUploading: 'Uploading',
  screenSessionStatusUploaded: 'In the cloud',
  screenSessionStatusFailed: 'Failed',
})
