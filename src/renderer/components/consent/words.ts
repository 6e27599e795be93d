/*
 * Texts of the consent question and of the errors when its answer can't be stored.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * `{what}` and `{where}` are slots for the two `Bold` texts, so a translation has to keep them.
 * The two `NotSaved` texts differ because a failed grant and a failed refusal leave the user with
 * different news.
 */
export const consentDialogWords = defineWords('desktop', {
  aiConsentTitle: 'Use AI in the cloud?',
  aiConsentIntro: 'It writes your summaries and notes, and answers questions about your recordings.',
  aiConsentWhat: 'For this, Quorvel sends {what} to the AI providers it works with.',
  aiConsentWhatBold: 'transcripts, notes and your questions',
  aiConsentLocal: 'AI that runs {where} sends nothing, whatever you choose.',
  aiConsentLocalBold: 'on this computer',
  aiConsentLater:
    'If you say no, a language model on this computer does it. Without one, Quorvel asks again when you need it.',
  aiConsentAllow: 'Allow',
  aiConsentDeny: "Don't allow",
  aiConsentGrantNotSaved: 'Your choice could not be saved, so nothing is sent.',
  aiConsentBlockNotSaved: 'Nothing is sent, but your choice could not be saved. It holds until you quit Quorvel.',
})
