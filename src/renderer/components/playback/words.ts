import { defineWords } from '@renderer/lib/i18n/define'

export const playbackWords = defineWords('desktop', {
  readerPlay: 'Play',
  readerPause: 'Pause',
  readerFullScreen: 'Full screen',
  readerPlayerPosition: 'Position in the recording',
  readerTimeOf: '{time} of {duration}',

  v2MomentScreenshotAt: 'Screenshot at {time}',
  v2MomentBookmarkAt: 'Marked at {time}',
})
