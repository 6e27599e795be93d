/** How much of a recording made here goes to the cloud, in rising order. */
export type SyncLevel = 'local' | 'text' | 'audio' | 'everything'

export const DEFAULT_SYNC_LEVEL = 'text'
