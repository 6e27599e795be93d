import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const transcribeWords = defineWords('desktop', {
  ...placeWords.messages,

  transcribeSubtitle: 'Turn a recording you already have into text',
  transcribeBack: 'Back to all sources',
  transcribeTabUpload: 'File',
  transcribeTabSocial: 'Link',
  transcribeTabCloud: 'Cloud storage',

  transcribeCardUploadTitle: 'Upload a file',
  transcribeCardUploadSubtitle: 'A recording or film from this computer. You can also drop it anywhere on the window.',
  transcribeCardSocialTitle: 'Paste a link',
  transcribeCardSocialSubtitle: 'A talk or podcast from the web.',
  transcribeCardCloudTitle: 'From cloud storage',
  transcribeCardCloudSubtitle: 'A recording in your cloud storage.',
  transcribeCardCloudOffline: 'You are offline. It works again once you are connected.',
})
