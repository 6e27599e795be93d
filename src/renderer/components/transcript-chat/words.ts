/*
 * Holds the English texts of the recording chat under the keys by which the code asks for them.
 * The hook of the chat derives a type from these keys and passes some of them around as values,
 * for example as the reason why nobody can answer, so a key that is renamed here has to be renamed
 * there too.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { localModeWords } from '@renderer/lib/local-mode/words'

/**
 * Names in braces, such as `{time}` and `{number}`, are filled in by the caller, so a changed text
 * has to keep them as they are. The suggestions come in pairs: `txChatSummarize` is the short form
 * and `txChatAskSummarize` the full question. `localAiOnCpu` is taken from the words of local
 * mode, so that both places say the same and a change is made only there.
 */
export const recordingChatWords = defineWords('desktop', {
  txChatEmptyTitle: 'Ask about this recording',
  txChatEmptyBody: 'Answers come from its transcript, with the moments they refer to.',
  txChatSummarize: 'Summarize',
  txChatActionItems: 'Action items',
  txChatDecisions: 'Key decisions',
  txChatOpenQuestions: 'Open questions',
  txChatAskSummarize: 'Summarize this recording in a few sentences.',
  txChatAskActionItems: 'List the action items, each with its owner and its date.',
  txChatAskDecisions: 'Which decisions were made, and why?',
  txChatAskOpenQuestions: 'Which questions are still open?',

  txChatEngine: 'Who answers',
  txChatModelLocal: 'This computer',
  txChatModelFast: 'Fast',
  txChatModelThorough: 'Thorough',
  txChatModelChangeFailed: 'The choice was not saved for later.',

  txChatField: 'Your question',
  txChatSend: 'Ask',
  txChatStop: 'Stop answering',
  txChatAnswered: 'Answered',
  txChatThinking: 'Thinking...',
  txChatLocalWorking:
    'The answer is being worked out on this computer. For a long recording this can take a few minutes.',
  localAiOnCpu: localModeWords.messages.localAiOnCpu,
  txChatSourceHint: 'Answered on this computer. These chats never leave it.',
  txChatMoment: 'Play {time}',
  txChatCitation: 'Source {number}: play {time}',
  txChatMessages: 'Questions and answers',

  txChatSignIn: 'Sign in to ask about this recording.',
  txChatOffline: 'You are offline, and no language model is ready on this computer.',
  txChatKeptHere: 'This recording is kept on this computer. Download a language model to ask about it.',
  txChatNoWords: 'There are no words to answer from yet.',
  txChatLocalInstead: 'The cloud cannot be reached. Answers come from the AI model on this computer.',
  txChatOpenLocalMode: 'Open Local Mode settings',

  txChatNeedsLetter: 'Write a question first.',
  txChatAskAgain: 'Ask again',
  txChatHistoryFailed: 'What you asked before could not be loaded.',
  txChatRetry: 'Try again',
  txChatAnswerFailed: 'There was no answer.',
  txChatCutOff: 'The connection broke before the answer was complete.',
  txChatEmptyResponse: 'The answer was empty. Ask again, or in other words.',
  aiChatConsentReason: 'To answer, cloud AI reads the transcript of this recording.',
  aiChatConsentDisabled: 'Cloud AI is off. Turn it on, or choose This computer.',
  txChatCopy: 'Copy',
  txChatCopied: 'Copied',
  txChatCopyFailed: 'It could not be copied.',
})
