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
  homeLeadTitle: 'A place for every conversation',
  homeLeadBody:
    'The recordings of your account gather in your library. Recording from here comes with a later version.',
  homeLeadAction: 'Open your library',
  homeLookTitle: 'Make it yours',
  homeLookBody: 'Six looks, light or dark, and your language.',
  homeSearchTitle: 'Find anything',
  homeSearchBody: 'A recording or a page, with {keys}.',
  homeHelpTitle: 'Learn your way around',
  homeHelpBody: 'Short help, and every shortcut.',
  homeComing: 'On its way',
  homeComingRecord: 'Meetings, your voice and your screen',
  homeComingTranscribe: 'Files and links, turned into text',
})
