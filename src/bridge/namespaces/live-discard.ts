import { planned } from '../operations'

export const liveDiscard = {
  isDiscarded: planned.request('live-discard:is-discarded'),
  record: planned.request('live-discard:record'),
  cancel: planned.request('live-discard:cancel'),
  markConfirmed: planned.request('live-discard:mark-confirmed'),
  unconfirmed: planned.request('live-discard:unconfirmed'),
}
