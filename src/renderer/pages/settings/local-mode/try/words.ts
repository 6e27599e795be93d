/*
 * Holds the texts of the test card by key, with messages that choose their wording by a value.
 * Placeholders are filled by name, so a name changed here must change where the text is used.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * In a `select` the branch names are values passed by the code: `localTryRanOn` gets 'gpu' or
 * 'cpu', and anything else reads "This computer". `localTryQueued` writes a count of 1 as "one
 * other job" and 3 as "3 other jobs". `localTryTiming` needs both figures, while `localTryTook`
 * serves when the clip's length is unknown.
 */
export const tryWords = defineWords('desktop', {
  localTryTitle: 'Try it before you rely on it',
  localTryNote:
    'Hear a clip, and see what this computer makes of it. Nothing is sent, and nothing is added to your library.',
  localTrySample: 'Try a sample',
  localTryPlay: 'Play the sample',
  localTryPause: 'Pause',
  localTryFile: 'Pick a file',
  localTryRecord: 'Record yourself',
  localTryStop: 'Stop, {elapsed} of {limit} s',

  localTryNeedsModel: 'The test needs the {name} ({size}).',
  localTryNeedsEngine: 'The {name} is here. The test also needs the program that runs it.',
  localTryGetReady: 'Get it ready',

  localTryRanOn:
    '{part, select, gpu {This computer, graphics card} cpu {This computer, processor} other {This computer}}',
  localTryEmpty: 'The words appear here.',
  localTryListening: 'Say a few sentences, then press Stop.',
  localTryQueued: 'Waiting behind {count, plural, one {one other job} other {# other jobs}}',
  localTryRunning: 'Writing it down',
  localTryRunningPercent: 'Writing it down, {percent}%',
  localTryNoWords: 'No words were heard.',
  localTryTiming: '{took} s for {length} s',
  localTryTook: 'Took {took} s',
  localTryCut: 'The test writes down only the first {length} s.',
  localTryCloud: 'Cloud',
  localTryCloudAbout: 'This test never sends your clip there.',
  localTryCloudSample: 'Your own clips are never sent from this test.',
  localBridgeMissing: 'This only works in the Quorvel application.',
  localTabEnqueueFailed: 'The test did not start ({code}).',
  localTabMicFailed:
    'The microphone did not start ({reason}). Check that one is connected and allowed, then try again.',

  localTryOptions: 'How it listens',
  localTrySpeed: 'Better or faster',
  localTrySpeedNote: 'Better takes longer, and makes fewer mistakes.',
  localTryBetter: 'Better',
  localTryFaster: 'Faster',
  localTryPicked: '{choice} (picked for this computer)',
  localTrySilence: 'Skip silence',
  localTrySilenceNote: 'Saves time, and keeps made-up words out of quiet stretches.',
})
