import { defineWords } from '@renderer/lib/i18n/define'
import { slideWords } from '@renderer/lib/screen/slides/words'
import { searchInsideWords } from '@renderer/lib/search/words'
import { frameWords } from '../words'

export const searchWords = defineWords('desktop', {
  ...frameWords.messages,
  ...slideWords.messages,
  ...searchInsideWords.messages,

  v2SearchGoLocalMode: 'Local Mode',
  v2SearchGoShortcuts: 'Shortcuts',

  v2SearchPlaceholder: 'Search what was said, or ask',
  v2SearchDo: 'DO',
  v2SearchRecordings: 'Recordings',
  v2SearchSentNever: 'searched here, never sent',
  v2SearchSlides: 'Slides',
  v2SearchMoments: 'Inside transcripts',
  v2SearchAskLibrary: 'Ask AI across your recordings: “{query}”',
  v2SearchAskRecording: 'Ask AI about this recording: “{query}”',
  v2SearchAllMoments: 'Show all {count} matches inside transcripts',
  v2SearchUntitled: 'Untitled recording',
  v2SearchRecordingCount: '{count, plural, one {# recording} other {# recordings}}',
  v2SearchEnter: 'Enter',
  v2SearchSlow: 'This takes longer than usual.',
  v2SearchFailed: 'Search is not available right now. Try again in a moment.',
  v2SearchNothing: 'No results for “{query}”',
  v2SearchNothingHint: 'Press Enter to look inside transcripts too.',
  v2SearchMomentsTimedOut: 'There may be more places than these.',
})
