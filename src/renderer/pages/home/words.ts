import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const homeWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  homeWelcome: 'Welcome, {name}',
  homeWelcomeNameless: 'Welcome',
  homeNothingRecorded: 'Nothing recorded yet',
  homeSetupTitle: 'Transcribe on this computer',
  homeSetupBody: 'One download, and your recordings become text with speakers and a summary, also offline.',
  homeSetupAction: 'Set up Local Mode',
  homeGettingTitle: 'Setting up Local Mode',
  homeGettingBody: 'The download continues while you look around.',
  homeGettingAction: 'See the download',
  v2HomeJobRecordTitle: 'Record a meeting',
  v2HomeJobRecordBody: 'Join a call, or just say what you see from your window. Your words appear as you speak.',
  v2HomeJobCaptionsTitle: 'Captions',
  v2HomeJobCaptionsBody: 'Read what people around you say.',
  v2HomeJobFileTitle: 'Transcribe a file',
  v2HomeJobFileBody: 'A recording or film you already have.',
  v2HomeJobLinkTitle: 'Paste a link',
  v2HomeJobLinkBody: 'A talk or podcast from the web.',
  homeComing: 'On its way',
})
