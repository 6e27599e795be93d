/*
 * Supplies the text a person reads around a screen recording: why it could not start, how it
 * ended, and what went wrong with disk, picture or sound meanwhile. The entries are message
 * patterns in ICU style, so a caller hands over plain values and the pattern picks the wording. A
 * `select` compares its value with the branch names and takes `other` when none fits, so an
 * unknown value still gives a full sentence. A `plural` puts the number where `#` stands.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Argument and branch names are a contract with the callers, so rename both sides together. In
 * `screenRecWindowFallbackSwitched`, `display` is a branch of `where` and also an argument with
 * the screen's name: `why` black, `where` display and `display` Screen 2 begin "The window gave
 * only a black picture, so Screen 2 is recorded". The `Unnamed` branches do without that argument.
 * In the source-lost pair `lost` and `kept` are chosen separately, so they must name opposite
 * sources, or title and description contradict each other.
 */
export const screenSessionWords = defineWords('desktop', {
  recordAlreadyInProgress: 'A recording is already running',
  recordActiveStopFirst:
    '{kind, select, live {Stop the live recording first.} meeting {Stop the meeting first.} saving {Your last screen recording is still being finished. Try again in a moment.} other {Stop the other recording first.}}',

  screenRecNotStarted: 'The recording did not start. {reason}',
  screenRecSourceRefused:
    'The recording did not start, because this screen or window could not be recorded. Choose it again, or another one.',
  screenRecEnded: 'The screen recording has ended',
  screenRecReady: 'Your screen recording is ready',
  screenRecOpen: 'Open',
  screenRecDiskFull: 'The disk is almost full, so the recording was stopped. All of it is kept.',
  screenRecDiskLow: 'The disk is almost full',
  screenRecDiskLowBody: '{free} GB are free. Before they run out, the recording stops by itself and is kept.',

  screenRecBlackTitle: 'The picture is black',
  screenRecBlackDescription: 'The recording goes on. Check that the screen is on and that the window is not minimised.',
  screenRecWindowFallbackTitle: 'The whole screen is recorded now',
  screenRecWindowFallbackSwitched:
    '{why, select, black {The window gave only a black picture} other {The window could not be recorded}}, so {where, select, display {{display} is recorded, the screen that the window is on} displayUnnamed {the screen that the window is on is recorded} approx {{display} is recorded, which seems to be the window’s screen} approxUnnamed {the screen nearest to the window is recorded} other {your main screen is recorded}}. Everything on it can be seen.',
  screenRecWindowFallbackDiscarded: 'The first {seconds, plural, one {# second} other {# seconds}} have no picture.',
  screenRecSoftwareTitle: 'Recording in a slower way',
  screenRecSoftwareDescription:
    'The graphics card gave a black picture. The first {lag, plural, one {# second} other {# seconds}} have none.',
  screenRecResolutionTitle: 'Recording at {height}p',
  screenRecResolutionUnknownPreset: 'The chosen quality is not known here.',
  screenRecResolutionTooTall: 'That is its full size. {requested}p would not make it sharper.',

  screenRecNoAudioWarning:
    '{lost, select, both {Neither your microphone nor the computer’s sound could} system {The computer’s sound could not} other {Your microphone could not}} be opened. No sound is being recorded.',
  screenRecSourceLostTitle:
    '{lost, select, system {The computer’s sound} other {Your microphone}} is not being recorded',
  screenRecSourceLostDescription:
    '{kept, select, system {The computer’s sound is recorded.} other {Your microphone is recorded.}} To have both, stop and start again.',
  screenRecMicrophoneGoneDescription:
    'The computer’s sound is still recorded. Connect a microphone, and your voice is recorded again.',
  screenRecAudioLostTitle: 'No sound since {at}',
  screenRecAudioLostBody: 'The picture is still recorded. Quorvel is trying to bring the sound back.',
  screenRecAudioRecoveredBody: 'The sound is back. A short stretch before this has none.',
  screenRecAudioFailedBody: 'The sound did not come back. Stop now and start again to record with sound.',
  screenRecSystemSilentTitle: 'The computer’s sound is silent',
  screenRecSystemSilentBody:
    'You are talking, and nothing comes from the computer. If others should be heard, check its volume and output.',
})
