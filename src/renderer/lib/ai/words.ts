import { defineWords } from '@renderer/lib/i18n/define'

export const modelWords = defineWords('desktop', {
  meetingAiDefaultModel: 'Default',
  meetingAiLocalAuto: 'This computer',
  meetingAiLocalAutoDetail: 'The largest language model that you have downloaded',
  meetingAiLocalGroup: 'On-device',
})
