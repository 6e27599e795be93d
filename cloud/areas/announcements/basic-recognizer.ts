import type { NewAnnouncement } from './announcements'

export const BASIC_RECOGNIZER_ID = 'basic-recognizer'

/** Shown for as long as pocketsphinx does the service's transcriptions. */
export const BASIC_RECOGNIZER: NewAnnouncement = {
  title: 'Cloud transcription is using a basic recognizer',
  content:
    'It knows only English and gets many words wrong. [Download a speech model](/settings?section=offline) for better transcripts.',
  category: 'update',
  display_mode: 'persistent',
  ends_at: null,
}
