/*
 * Holds the picker's words for automatic detection and both group headings.
 */
import { defineWords } from '@renderer/lib/i18n/define'

export const liveLanguageWords = defineWords('record', {
  autoDetect: 'Auto-detect',
  liveGroupLive: 'Live',
  liveGroupRecordOnly: 'Record & process only',
})
