/*
 * Names the chat channels through `planned.request`, which is given no signature, so arguments and
 * replies are not described here.
 */
import { planned } from '../../operations'

export const offlineChat = {
  upsertSession: planned.request('offline:chat:upsert-session'),
  upsertMessage: planned.request('offline:chat:upsert-message'),
  deleteSession: planned.request('offline:chat:delete-session'),
  deleteMessage: planned.request('offline:chat:delete-message'),
  syncPulled: planned.request('offline:chat:sync-pulled'),
}
