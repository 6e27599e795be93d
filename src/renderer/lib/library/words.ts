import { defineWords } from '@renderer/lib/i18n/define'

export const libraryWords = defineWords('desktop', {
  transcriptsHookLocalRecordingName: 'Local recording {date}',
  transcriptsHookLocalRecordingRecovering: 'Local recording, being recovered',

  libraryUntitled: 'Untitled recording',
  libraryDueSaidOn: '{due}, said on {day}',
  libraryCount: '{count, plural, one {# recording} other {# recordings}}',
  libraryCountWithLocal:
    '{count, plural, one {# recording} other {# recordings}}, plus {local, plural, other {# only on this computer}}',
  libraryCountLocal: '{count, plural, one {# recording} other {# recordings}}, only on this computer',
})
