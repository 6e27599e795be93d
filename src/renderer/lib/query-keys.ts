/** Where the query cache keeps the library, so that every page shares one copy of each list and recording. */
export const queryKeys = {
  transcripts: ['transcripts'],
  transcriptDetails: ['transcript'],
  transcript: (id: string) => ['transcript', id],
  sessions: ['sessions', 'list', null],
  /** Shared with the statistics of Home. */
  userStats: ['stats', 'user'],
}
