/** The query keys that several areas need. What one area alone reads is a constant there. Nobody spells a key twice. */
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
  /** What the model here made of a recording beyond its detail. */
  localEnrichment: (stagingId: string | null) => ['transcript-local-enrichment-meta', stagingId],
  redoStatus: (stagingId: string | null) => ['redo-status', stagingId],
  cloudImproveStatus: (stagingId: string | null) => ['cloud-improve-status', stagingId],
  /** Taken while the screen was recorded beside it. */
  localScreenshots: (stagingId: string) => ['local-screenshots', stagingId],
  /** The cloud's record of a sound or video. */
  cloudMedia: (mediaId: string) => ['cloud-media', mediaId],
  /** The recordings of the account as sessions: all, the newest, those in the trash. */
  allSessions: ['sessions'],
  sessions: ['sessions', 'list', null],
  newestSessions: ['sessions', 'newest'],
  trashedSessions: ['sessions', 'trash'],
  /** The Trash of this computer. */
  localTrash: ['local-trash'],
  librarySearch: ['library-search'],
  /** The beginning of every key about people. */
  people: ['people'],
  /** All about collections, also what is filed in them on this computer. */
  collections: ['projects'],
  localMembers: ['projects', 'local-members'],
  /** What files recordings in them by itself. */
  collectionRules: ['collection-rules'],
  stats: ['stats'],
  /** Shared with the statistics of Home. */
  userStats: ['stats', 'user'],
  openActionItems: ['action-items', 'open'],
  supportTickets: ['support-tickets'],
  supportUnreadCount: ['support-unread-count'],
}
