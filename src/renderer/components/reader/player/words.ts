import { playbackWords } from '@renderer/components/playback/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { trimWords } from '../media/trim/words'

export const playerWords = defineWords('desktop', {
  ...playbackWords.messages,

  readerSpeed: 'Playback speed: {speed}',
  readerNoSound: 'This recording has no sound.',
  v2TrimNoMedia: trimWords.messages.v2TrimNoMedia,
  readerSoundFailed: 'The sound could not be played.',
  readerSoundPreparing: 'Preparing the sound',
  readerPicture: 'Video of the recording',
  readerPictureHide: 'Hide the video',
  readerPictureShow: 'Show the video',
})
