/*
 * The English texts of a badge that tells how far something is synced, from local only to failed.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const kitWords = defineWords('desktop', {
  syncBadgeLocal: 'Local only',
  syncBadgeText: 'Text synced',
  syncBadgeAudio: 'Audio synced',
  syncBadgeEverything: 'Everything synced',
  syncBadgeSyncing: 'Syncing...',
  syncBadgePending: 'Pending sync',
  syncBadgeWaiting: 'Waiting for connection',
  syncBadgeFailed: 'Failed',
})
