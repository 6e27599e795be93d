import { pageWords } from '@renderer/components/page/words'
import { recordingChatWords } from '@renderer/components/transcript-chat/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const askWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,
  ...recordingChatWords.messages,

  v2AskTabChats: 'Chats',
  v2AskWhoAnswers: 'Where to ask',
  v2AskEngineCloud: 'Cloud',
  v2AskNewChat: 'New chat',
  v2AskNoChats: 'Your chats will be listed here.',
  v2AskListFailed: 'The chats in your account could not be loaded.',
  v2AskUntitledChat: 'New chat',
  v2AskDelete: 'Delete this chat',
  v2AskDeleteTitle: 'Delete “{title}”?',
  v2AskDeleteBody: 'Its questions and answers go. The recordings stay.',
  v2AskDeleteFailed: 'The chat was not deleted.',

  v2AskStartTitle: 'What would you like to know?',
  v2AskPlaceholder: 'Ask, or type / for a prompt',
  v2AskPlaceholderMore: 'Ask more',
  v2AskPrompts: 'Your prompts',

  v2AskAskingAbout: 'Asking about',
  v2AskScopeEverything: 'Everything',
  v2AskScopeComputer: 'Everything on this computer',
  v2AskScopeCollectionCount: '{name}, {count, plural, one {# recording} other {# recordings}}',
  v2AskRecordingCount: '{count, plural, one {# recording} other {# recordings}}',
  v2AskScopeChange: 'What the question is about',
  v2AskScopeSearch: 'Search',
  v2AskScopeCollections: 'Collections',
  v2AskScopeOnlyHere: 'Only on this computer',
  v2AskScopePick: 'Pick recordings',
  v2AskScopeNothing: 'Nothing has this name.',
  v2AskScopeBack: 'Back',
  v2AskScopeDone: 'Done',
  v2AskReadWhole: 'Read from start to end',
  v2AskReadSearched: 'Searched for what fits',
  v2AskLocalLeftOut:
    '{count, plural, one {# recording on this computer is not included} other {# recordings on this computer are not included}}',
  aiChatTierFast: 'Fast',
  aiChatTierThorough: 'Thorough',
  v2AskTierSwitch: 'How it answers: {tier}',
  v2AskUpdateFailed: 'The choice was not saved.',

  v2AskPrivacyTitle: 'Where your question goes',
  v2AskPrivacyCloud:
    'It is answered in the cloud, from recordings that are there. Recordings kept on this computer are never sent.',
  v2AskPrivacyCloudShort: 'Recordings kept on this computer are never sent.',
  v2AskPrivacyLocal: 'It is answered on this computer.',
  v2AskPrivacyLocalOnly: 'Nothing of it is sent.',
  v2AskPrivacyFallbackOn: 'If that fails, the cloud answers.',
  v2AskPrivacyFallbackOff: 'If that fails, it is not sent to the cloud.',

  v2AskThinkingHere: 'Reading what was said',
  v2AskUntitled: 'Untitled recording',
  v2AskSummaryOf: '{title} (summary)',
  v2AskMomentOf: 'Source {number}: {title}',
  v2AskWrittenCloud: 'Written in the cloud',
  v2AskWrittenHere: 'Written on this computer',
  v2AskComputerSearched:
    '{count, plural, one {Searched # recording on this computer.} other {Searched # recordings on this computer.}}',
  v2AskComputerUnreadable: '{count, plural, one {# could not be read.} other {# could not be read.}}',
  v2AskComputerReadFrom: 'Read from',
  v2AskComputerReady:
    '{count, plural, =0 {There are no recordings on this computer yet.} one {Searches # recording on this computer.} other {Searches # recordings on this computer.}}',
  v2AskNothingSaid: 'Nothing in the recordings on this computer says anything about that.',
  v2AskRetry: 'Retry',
  v2AskRemove: 'Remove',
  v2AskSaveNote: 'Save to notes',
  v2AskNoteSaved: 'Saved to the notes of this chat',
  v2AskNoteSaveFailed: 'It was not saved to the notes.',
  v2AskChatGone: 'This chat is no longer there.',
  v2AskChatFailed: 'This chat could not be loaded.',

  v2AskNotStarted: 'The question was not asked.',
  v2AskTryAgain: 'No answer came. Try again in a moment.',
  v2AskNotSearched: 'The recordings on this computer could not be searched.',
  v2AskNoWords: 'These recordings have no words to answer from yet.',
  v2AskLocalNotReady: 'This computer has no language model yet. Download one in Local Mode, then ask again.',
  v2AskLocalSaveFailed: 'The answer could not be stored. It is gone when you leave this page.',
  v2AskFallbackUsed: 'This computer could not answer, so the cloud does.',
  v2AskConsentReason: 'To answer, cloud AI reads the transcripts in your account.',
  v2AskConsentDisabled: 'Cloud AI is off. Turn it on, or ask on this computer.',
})
