/** Where the query cache keeps the library, so that every page shares one copy of each list and recording. */
export const queryKeys = {
  transcripts: ['transcripts'],
  transcriptDetails: ['transcript'],
  transcript: (id: string) => ['transcript', id],
  /** Under which id a recording is found today. */
  transcriptResolutions: ['transcript-resolution'],
  /** What this computer holds beside the detail. */
  allLocalFallbackSummaries: ['transcript-local-fallback-summary'],
  localFallbackSummary: (id: string) => ['transcript-local-fallback-summary', id],
  /** What was asked about a recording and is kept on this computer. */
  chatsHere: ['recording-chat-here'],
  /** Names that are proposed for its voices. */
  speakerSuggestions: (id: string) => ['speaker-suggestions', 'stored', id],
  /** What the person's dictionary spells differently. */
  allSpellings: ['spellings'],
  spellings: (id: string) => ['spellings', id],
  /** The copy of a recording's sound or video on this computer. */
  allLocalMedia: ['local-media'],
  localMedia: (id: string) => ['local-media', id],
  /** Taken while the screen was recorded beside it. */
  localScreenshots: (stagingId: string) => ['local-screenshots', stagingId],
  /** The cloud's record of a sound or video. */
  cloudMedia: (mediaId: string) => ['cloud-media', mediaId],
  sessions: ['sessions', 'list', null],
  newestSessions: ['sessions', 'newest'],
  /** The beginning of every key about people. */
  people: ['people'],
  /** All about collections, also what is filed in them on this computer. */
  collections: ['projects'],
  localMembers: ['projects', 'local-members'],
  /** What files recordings in them by itself. */
  collectionRules: ['collection-rules'],
  /** Shared with the statistics of Home. */
  userStats: ['stats', 'user'],
}
