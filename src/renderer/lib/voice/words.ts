import { defineWords } from '@renderer/lib/i18n/define'

/** Why a sample of the user's own voice was not taken. */
export const ownSampleWords = defineWords('voiceAsk', {
  ownErrNotNamed: 'Name this speaker as yourself first.',
  ownErrNoSelf: 'Record your voice once before you add more samples.',
  ownErrNotLike: 'This does not sound like your other samples. Try again where it is quiet.',
  ownErrLimit: 'That is as many samples as can be kept. Remove one first.',
  fromRecErrShort: 'There is too little speech in this recording.',
  fromRecErrOther: 'This is the voice of somebody else whom you keep.',
  fromRecErrPrivate: 'This recording is private.',
  fromRecErrNoAudio: 'This recording has no sound.',
  fromRecErrTooLong: 'This recording is too long.',
  errGeneric: 'That did not work. Try again.',
})

/** Whether this computer may look for known voices in all that it records. */
export const localVoiceWords = defineWords('desktop', {
  localVoiceTitle: 'Recognize voices on this computer',
  localVoiceSaveFailed: 'Your choice could not be saved',
})
