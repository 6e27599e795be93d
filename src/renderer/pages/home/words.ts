import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const homeWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,

  homeWelcome: 'Welcome, {name}',
  homeWelcomeNameless: 'Welcome',
  homeRecordings:
    '{count, plural, =0 {Nothing recorded yet.} one {One recording is in your library.} other {# recordings are in your library.}}',
  homeSetupTitle: 'Transcribe on this computer',
  homeSetupBody: 'One download, and your recordings become text with speakers and a summary, without an upload.',
  homeSetupAction: 'Set up Local Mode',
  homeGettingTitle: 'Setting up Local Mode',
  homeGettingBody: 'The download continues while you look around. After it comes your first file.',
  homeGettingAction: 'See the download',
  homeFileTitle: 'Turn a recording into text',
  homeFileBody: 'Drop an audio or video file anywhere on this window. This computer writes it down.',
  homeFileAction: 'Transcribe a file',
  homeLookTitle: 'Make it yours',
  homeLookBody: 'Six looks, light or dark.',
  homeSearchTitle: 'Find anything',
  homeSearchBody: 'A recording or a page, with {keys}.',
  homeHelpTitle: 'Learn your way around',
  homeHelpBody: 'Short help, and every shortcut.',
  homeComing: 'On its way',
  homeComingRecord: 'Meetings, your voice and your screen',
})
