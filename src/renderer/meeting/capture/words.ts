/*
 * Defines the texts for a recording whose sound is lost, returns or stays away; the caller fills
 * in `{at}`.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const soundWatchWords = defineWords('desktop', {
  meetingSoundLostBody: 'The recording has had no sound since {at}. Everything before that is safe.',
  meetingSoundRecoveredBody: 'The sound is back. The recording is silent for a while from {at}.',
  meetingSoundFailedBody:
    'Everything up to {at} is safe, but the sound has not come back since. Stop, and start a new recording.',
})
