import { defineWords } from '@renderer/lib/i18n/define'

export const screenshotWords = defineWords('desktop', {
  readerShotPlay: 'Play from {time}',
  readerShotAt: 'Screenshot at {time}',
  readerShotOfNotes: 'Picture from the notes',
  readerShotLarge: 'Open large',
  readerShotCopy: 'Copy the picture',
  readerShotCopied: 'Picture copied',
  readerShotCopyFailed: 'The picture was not copied',
  readerShotDelete: 'Delete',
  readerShotDeleteTitle: 'Delete this screenshot?',
  readerShotDeleteBody: 'It goes for everyone who can open the recording, and cannot come back.',
  readerShotDeleteFailed: 'The screenshot was not deleted',
  readerShotMissing: 'This picture could not be loaded.',
  readerShotPrevious: 'Previous screenshot',
  readerShotNext: 'Next screenshot',
  readerShotNone: 'No screenshots',
  readerShotNoneBody: 'Pictures that you take while recording, or paste into the notes, appear here.',
})
