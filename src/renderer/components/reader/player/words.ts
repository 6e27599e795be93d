import { defineWords } from '@renderer/lib/i18n/define'

export const playerWords = defineWords('desktop', {
  readerPlay: 'Play',
  readerPause: 'Pause',
  readerPlayerPosition: 'Position in the recording',
  readerTimeOf: '{time} of {duration}',
  readerSpeed: 'Playback speed: {speed}',
  readerNoSound: 'This recording has no sound.',
  readerSoundFailed: 'The sound could not be played.',
  readerSoundPreparing: 'Preparing the sound',
  readerPicture: 'Video of the recording',
  readerPictureHide: 'Hide the video',
  readerPictureShow: 'Show the video',
  readerFullScreen: 'Full screen',

  v2MomentScreenshotAt: 'Screenshot at {time}',
  v2MomentBookmarkAt: 'Marked at {time}',
})
