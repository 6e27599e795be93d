/*
 * Declares three folder channels through `planned.request`, without argument or reply types.
 */
import { planned } from '../../operations'

export const offlineFolders = {
  upsert: planned.request('offline:folders:upsert'),
  delete: planned.request('offline:folders:delete'),
  syncPulled: planned.request('offline:folders:sync-pulled'),
}
