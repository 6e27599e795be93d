/*
 * Hands the appearance heading and the display name of each look to `defineWords` under
 * `settings`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const lookWords = defineWords('settings', {
  appearance: 'Appearance',
  lookPaper: 'Paper',
  lookCloud: 'Cloud',
  lookOcean: 'Ocean Wave',
  lookGraphite: 'Graphite',
  lookMidnight: 'Midnight',
  lookAmberSlate: 'Amber Slate',
})
