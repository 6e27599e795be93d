/*
 * Holds the English texts of the thanks card, which AboutThanks looks up by key.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * The names in braces have to match the values that AboutThanks passes in; rename them in both
 * places together.
 */
export const aboutThanksWords = defineWords('desktop', {
  aboutThanksTitle: 'Special thanks',
  aboutThanksOrg: '{name}, {organisation}',
  aboutThanksGgml: 'Made it possible that a plain computer writes down speech and writes summaries.',
  aboutThanksSherpa: 'Their sherpa-onnx tells voices apart.',
  aboutThanksFfmpeg: 'Every sound and every film that you open or save goes through their work.',
  aboutThanksKrokoTeam: 'The Kroko team at Banafo',
  aboutThanksKroko: 'Their models write down words the moment they are spoken.',
  aboutThanksEveryone: 'And thank you to everyone who has tried Quorvel, told us what was wrong, and come back.',
})
