import { defineWords } from '@renderer/lib/i18n/define'

export const liveCaptionsWords = defineWords('desktop', {
  liveCaptionsIdle: 'No captions right now',
})
