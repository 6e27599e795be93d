import { defineWords } from '@renderer/lib/i18n/define'
import { localModeWords } from '@renderer/lib/local-mode/words'
import { textWords } from '../text/words'

export const speakerColumnWords = defineWords('desktop', {
  ...textWords.messages,

  readerWhoSpoke: 'Who spoke',
  readerSpeakersPending: 'Working out who speaks when',
  readerSpeakerPart: '{speaker}, part {part}',
  readerNameSpeaker: 'Name this speaker',
  v2ReaderFromInvite: 'From the invite',
  v2ReaderSpeakerLinkedToast: '{email} belongs to {name}',
  v2ReaderSpeakerLinkFailed: 'The address was not linked to {name}',
  v2ReaderListen: 'Listen',
  v2ReaderPlaySpeakerSample: 'Listen to {speaker}',
  v2ReaderSpeakerSampleQuote: '“{text}”',

  readerOneVoice: 'Everything was heard as one voice.',
  readerSomeVoices: 'Not everybody was told apart.',
  readerNoVoices: 'Nobody was told apart here.',
  findSpeakersStart: 'Find the speakers',
  findSpeakersRunning: 'Finding out who speaks when. You can go on naming.',
  findSpeakersFailed: 'The speakers could not be found. Text and names are as they were.',
  findSpeakersUnavailable: 'The speakers of this recording cannot be found now.',
  findSpeakersStartFailed: 'The search for the speakers could not be started.',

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

export const voiceRematchWords = defineWords('desktop', {
  readerFindByVoice: 'Find people by voice',
  readerFindingByVoice: 'Listening for voices you know',
  readerNobodyByVoice: 'Nobody else was recognised.',
  readerLearnVoice: 'Learn my voice from this',
  readerVoiceLearned: 'Quorvel knows your voice better now.',
})

export const suggestionWords = defineWords('desktop', {
  localAiOnCpu: localModeWords.messages.localAiOnCpu,
  v2ReaderSuggestNames: 'Suggest names',
  readerSuggestConsent: 'The names of the speakers are found by cloud AI.',
  v2ReaderSuggestLooksLike: 'Looks like {name}',
  v2ReaderSuggestAccept: 'Yes, this is {name}: {reason} ({confidence})',
  v2ReaderSuggestNotThem: 'Not them',
  v2ReaderSuggestDismissLabel: 'This is not {name}',
  v2ReaderSuggestConfidenceHigh: 'quite sure',
  v2ReaderSuggestConfidenceMedium: 'likely',
  v2ReaderSuggestConfidenceLow: 'a guess',

  v2ReaderVoiceMatches: 'The voice matches {name}.',
  v2ReaderNamedFromVoice: 'Named from your voice.',
  v2ReaderNotMe: 'Not me',
  v2ReaderNotMeLabel: 'I am not {name}',

  v2ReaderSuggestNone: 'Nobody says a name that would fit.',
  v2ReaderSuggestAllNamed: 'Every speaker has a name.',
  v2ReaderSuggestPrivate: 'This recording is private, so cloud AI does not read it.',
  v2ReaderSuggestForbidden: 'Only the owner of the recording can ask for names.',
  v2ReaderSuggestLimit: 'You have asked {limit} times today. Try again tomorrow.',
  v2ReaderSuggestFailed: 'No names could be suggested. Try again later.',
  readerSuggestNoModel: 'This needs a language model on this computer.',
  readerSuggestPaused: 'The language model is paused while this computer records.',
  readerSuggestSettings: 'Open Local Mode settings',
})
