import { defineWords } from '@renderer/lib/i18n/define'
import { saveWords } from '@renderer/meeting/save/words'

export const saveBannerWords = defineWords('desktop', {
  ...saveWords.messages,
  saveBannerUploading: 'Saving your meeting…',
  saveBannerNotes: 'Your meeting is saved. Writing its notes…',
  saveBannerSaved: 'Your meeting is saved.',
  saveBannerNotYet: 'The meeting is not saved yet',
  saveBannerOffline:
    'There is no connection. Quorvel goes on as soon as it is back. The sound and your notes are safe on this computer.',
  saveBannerRetryingIn: 'Trying again in {seconds} s, attempt {attempt} of {total}',
  saveBannerRetrying: 'Trying again, attempt {attempt} of {total}',
  saveBannerStuckTitle: 'Saving takes longer than usual',
  saveBannerStuckBody: 'Quorvel keeps trying. The sound and your notes are safe on this computer.',
  saveBannerRetryNow: 'Retry now',
  saveBannerNoAnswer: 'Its sound was not found. Try again to choose what to keep.',
  saveBannerNothingRecorded: 'Nothing was recorded, so there is nothing to save.',
  saveBannerNoWordsTitle: 'No words were recognised, so the meeting is not in your library',
  saveBannerNoWordsBody: 'Its sound and your notes are kept. Recover it to have it transcribed again.',
  meetingDialogAudioLostTitle: 'The sound of this meeting was not found',
  meetingDialogAudioLostBody: 'You can still save the transcript and your notes of “{title}”.',
  meetingDialogAudioLostRecover: 'Look again',
  meetingDialogAudioLookupFailedTitle: 'The sound of this meeting could not be read',
  meetingDialogAudioLookupFailedBody:
    'A backup of “{title}” may still be on this computer. If you save without it, the backup is kept.',
  meetingDialogAudioLookupFailedRecover: 'Read the backup again',
  meetingDialogAudioStillMissing: 'Quorvel looked again, and still has no sound.',
  meetingDialogAudioTranscriptOnly: 'Save without sound',
  meetingDialogAudioDiscard: 'Discard',
  afterStopKeptHere: 'Transcribed here',
  afterStopKeptInCloud: 'In the cloud',
  afterStopTranscriptSoFar: 'Transcript so far',
  afterStopSpeakersSoon: 'Speakers appear here in a minute.',
})
