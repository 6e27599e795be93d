import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'

export const recoverWords = defineWords('desktop', {
  ...placeWords.messages,
  recoverSubtitle: 'Kept on this computer, and not in your library yet.',
  recoverRescan: 'Rescan',
  recoverScanFailed: 'Scan failed',
  recoverScanFailedBody: 'This computer could not be searched. Nothing was deleted.',
  recoverCount: 'Recoverable',
  recoverDiskWavs: 'Disk WAVs',

  recoverVanished: '{count, plural, one {A recording is} other {# recordings are}} gone',
  recoverVanishedRow: '{id}: no audio on this machine',
  recoverVanishedSizedRow: '{id}: {size} were kept, and now there is no audio on this machine',
  recoverTestRecordingsFound:
    '{count, plural, one {# recording looks like a test} other {# recordings look like tests}}: under {seconds} seconds and {size}.',
  recoverDiscardCount: 'Discard {count}',

  recoverSelected: '{count, number} selected',
  recoverSelect: 'Select {name}',
  recoverSelectedRecover: 'Recover',
  recoverSelectedDiscard: 'Discard',
  recoverClearSelection: 'Clear the selection',
  recoverDiscardManyTitle: '{count, plural, one {Discard this recording?} other {Discard # recordings?}}',
  recoverDiscardManyBody:
    '{count, plural, one {Its sound, transcript} other {Their sound, transcripts}} and notes are deleted. This cannot be undone.',

  recoverGroupToday: 'Today',
  recoverGroupYesterday: 'Yesterday',
  recoverGroupThisWeek: 'This week',
  recoverGroupLastWeek: 'Last week',
  recoverGroupThisMonth: 'Earlier this month',
  recoverGroupOlder: 'Older',

  recoverDateToday: 'Today {time}',
  recoverDateYesterday: 'Yesterday {time}',
  recoverDateDaysAgo: '{count, number} days ago',
  recoverDateLastWeekday: 'Last {weekday}',
  recoverDateUnknown: 'Date unknown',

  recoverWhyBrowserBackup: 'It was recorded to its end, but did not reach your library.',
  recoverWhyMidRecordingCrash: 'Quorvel closed while this was being recorded.',
  recoverWhyNotUploaded: 'It was recorded to its end, but did not reach your library.',
  recoverWhyStuckSave: 'It could not be saved to your library.',
  recoverKindBrowserBackup: 'Browser backup',
  recoverKindMidRecordingCrash: 'Mid-recording crash',
  recoverKindNotUploaded: 'Finished but not uploaded',
  recoverKindStuckSave: 'Stuck save',
  recoverSaveStatus:
    '{status, select, failed {failed} pending_upload {not sent} uploading {cut off while sending} uploading_incremental {cut off while recording} other {not finished}}',
  recoverHasNotes: 'Notes',
  recoverSpeakers: '{count} speakers',
  recoverCopyId: 'Copy the session id',

  recoverEmptyTitle: 'Everything is up to date',
  recoverEmptyBody: 'No recording waits on this computer.',
  recoverEmptyFilm: 'A recording of your screen that was not sent yet is on the page {recordPage}.',
  recoverEmptyHint: 'Still missing one?',
  recoverSupportPageHint: 'Write to us on the {supportLink}.',
  recoverSupportPage: 'support page',
  recoverFooterBody: 'Is a recording not in this list? {pasteLink}, or {supportLink}.',
  recoverPasteSessionId: 'Recover it by its session id',
  recoverHide: 'Hide the form',
  recoverContactSupport: 'contact support',

  recoverSessionId: 'Session id',
  recoverSessionIdHint: 'The cloud then saves whatever it has received of that recording.',
  recoverFromCloud: 'Recover',
  recoverFromCloudName: 'Recovered recording',
  recoverFromCloudDone: 'It is in your library.',
  recoverFromCloudOpen: 'Open it',
  recoverFromCloudListed: 'This recording is in the list above. Recover it there: this computer has all of its sound.',
  recoverFromCloudKeptHere: 'This recording was made on this computer, and the cloud has nothing of it.',
  recoverFromCloudRunning: 'This recording is still running.',
  recoverFromCloudEmpty: 'The cloud has received no sound of this recording.',
  recoverFromCloudUnknown: 'You have no recording with this id in the cloud.',
  recoverFromCloudDiscarded: 'This recording was discarded.',
})
