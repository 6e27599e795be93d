/*
 * Declares three prompt channels through `planned.request`, without argument or reply types.
 */
import { planned } from '../../operations'

export const offlinePrompts = {
  upsert: planned.request('offline:prompts:upsert'),
  delete: planned.request('offline:prompts:delete'),
  syncPulled: planned.request('offline:prompts:sync-pulled'),
}
