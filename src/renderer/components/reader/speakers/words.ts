import { defineWords } from '@renderer/lib/i18n/define'
import { textWords } from '../text/words'

export const speakerColumnWords = defineWords('desktop', {
  ...textWords.messages,

  readerWhoSpoke: 'Who spoke',
  readerSpeakersPending: 'Working out who speaks when',
  readerSpeakerPart: '{speaker}, part {part}',
  readerNameSpeaker: 'Name this speaker',
  v2ReaderFromInvite: 'From the invite',
  v2ReaderListen: 'Listen',
  v2ReaderPlaySpeakerSample: 'Listen to {speaker}',
  v2ReaderSpeakerSampleQuote: '“{text}”',

  readerChangeSpeaker: 'Change the speaker',
  readerBackToSpeaker: 'Back to {name}',
  readerFindSpeaker: 'Who said this?',
  readerRecentSpeakers: 'Recent',
  readerSpeakers: 'Speakers',
  readerPeople: 'People',
  readerSomebodyElse: 'Somebody else: {name}',
  readerThisParagraph: 'Only this paragraph',
  readerThisRun: 'Up to the next speaker',
  readerAllLater: 'From here on, wherever {name} speaks',

  v2ReaderOpenItems: 'Open items',
  v2ReaderNoOpenItems: 'Nothing is open.',
  folderTreeShowAll: 'Show all {count}',
  meetingRecoveryShowLess: 'Show less',
})
