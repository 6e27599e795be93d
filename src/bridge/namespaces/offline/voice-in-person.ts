import { planned, push } from '../../operations'

export const offlineVoiceInPerson = {
  status: planned.request('voice:in-person:status'),
  save: planned.request('voice:in-person:save'),
  undo: planned.request('voice:in-person:undo'),
  sendWithdrawEmail: planned.request('voice:in-person:send-withdraw-email'),
  deviceOnlyList: planned.request('voice:in-person:device-only:list'),
  deviceOnlyRemove: planned.request('voice:in-person:device-only:remove'),
  onNotice:
    push.disposer<[notice: { kind: 'forgotten'; name: string } | { kind: 'not-sure' }]>('voice:in-person:notice'),
}
