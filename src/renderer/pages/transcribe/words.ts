import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const transcribeWords = defineWords('desktop', {
  ...placeWords.messages,

  comingUploadTab: 'File',
  comingUploadTitle: 'Upload a file',
  comingUploadBody: 'A recording or film you already have will be turned into text here.',
  comingUploadDropped:
    '{count, plural, one {This file cannot be transcribed yet. It stays where it is.} other {These files cannot be transcribed yet. They stay where they are.}}',
  comingLinkTab: 'Link',
  comingLinkTitle: 'Paste a link',
  comingLinkBody: 'A talk or podcast from the web will be turned into text here.',
  comingCloudTab: 'Cloud storage',
  comingCloudTitle: 'From cloud storage',
  comingCloudBody: 'You will pick recordings from your cloud storage here, without downloading them first.',
})
