/** What people read whose voice a user asks for, in the language that the user chose for them. `{name}` is the user. */
import { fillTemplate } from '@shared/text/fill'

/**
 * VoiceWord is derived from these keys, so a key added here must be added to each other language
 * as well. `share` is the one text with `{url}`, and it speaks in the user's own voice, because
 * the user sends it.
 */
const en = {
  askTitle: '{name} asks to remember your voice',
  askNotes:
    'Quorvel writes down {name}’s conversations. With a recording of your voice it puts your name beside your words.',
  askCaptions:
    '{name} is deaf or hard of hearing and follows conversations with captions. With a recording of your voice, the captions show your name when you talk.',
  record: 'Record 10 to 60 seconds of your voice. Say anything, for example what you did yesterday.',
  start: 'Start recording',
  stop: 'Stop',
  recordAgain: 'Record again',
  chooseFile: 'Or choose a recording',
  protect:
    'Only {name} can listen to it. It is used to recognise you in {name}’s conversations and for nothing else, and you can take it back at any time.',
  yes: 'Yes, save my voice',
  no: 'No, thanks',
  never: 'No, and no more e-mails about voices',
  tooShort: 'Please record 10 seconds or more, without long pauses.',
  noVoice: 'No voice is heard in this recording. Please try again, closer to the microphone.',
  failed: 'Your voice was not saved. Please try again later.',
  thanksTitle: 'Thank you',
  thanks:
    '{name}’s conversations now show your name. To take your voice back, open this link. Keep it, it is only shown here.',
  takeBack: 'Take my voice back',
  refusedTitle: 'Nothing was saved',
  refused: '{name} will see that you said no.',
  goneTitle: 'This link no longer works',
  gone: 'It was used already, is older than 14 days, or {name} has withdrawn it.',
  withdrawTitle: 'Take your voice back?',
  withdraw:
    '{name} keeps a recording of your voice, to show your name in conversations. It will be deleted everywhere.',
  withdrawnTitle: 'Your voice is deleted',
  withdrawn: '{name} no longer has it.',
  withdrawnBefore: 'Nobody has it any more.',
  mailLabel: 'Read more and answer',
  keptSubject: '{name} saved your voice',
  share:
    'Hi! May Quorvel remember your voice for me, so that it shows your name when you talk? You can say yes or no here: {url}',
}

export type VoiceWord = keyof typeof en

/**
 * Keys are lower case and have no region, since voiceWords looks up nothing else. The type makes a
 * new language bring every word.
 */
const WORDS: Record<string, Record<VoiceWord, string>> = { en }

/** English for a language that has no words. */
export function voiceWords(locale: string | null | undefined) {
  // 'de-AT' and 'de_AT' both become 'de', and 'EN-us' becomes 'en'. Null or undefined gives 'en'.
  const language = locale?.toLowerCase().split(/[-_]/)[0] ?? 'en'
  const words = WORDS[language]
  // The language that the texts are really in, not the one asked for: 'fr' gives 'en' as long as
  // there are no French words.
  return {
    language: words ? language : 'en',
    // Both values may be left out for a word without placeholders, as in say('mailLabel'). A word
    // that contains `{name}` or `{url}` needs that value, or the sentence has a gap.
    say: (word: VoiceWord, { name = '', url = '' } = {}) =>
      fillTemplate((words ?? en)[word], { '{name}': name, '{url}': url }),
  }
}
