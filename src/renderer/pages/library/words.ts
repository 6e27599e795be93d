import { libraryRowWords } from '@renderer/components/library/words'
import { pageWords } from '@renderer/components/page/words'
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'
import { searchInsideWords } from '@renderer/lib/search/words'

export const libraryPageWords = defineWords('desktop', {
  ...pageWords.messages,
  ...placeWords.messages,
  ...libraryRowWords.messages,
  ...searchInsideWords.messages,

  v2LibraryRecordingCount: '{count, plural, one {# recording} other {# recordings}}',
  v2LibraryOnlyHereExtra: '{count, plural, other {plus # only on this computer}}',
  v2LibraryOnlyHereCount: '{count, plural, other {# of them only on this computer}}',
  v2LibraryCountLine: '{recordings}, {onlyHere}',
  v2LibraryFilteredCount: '{shown} of {total}',
  libraryCounting: 'Looking for what is new',

  v2LibrarySearch: 'Search recordings',
  v2LibraryAny: 'Any',
  v2LibraryFilterSource: 'Source',
  v2LibraryFilterCollection: 'Collection',
  v2LibraryNoCollection: 'In no collection',
  v2LibraryFilterPerson: 'Person',
  v2LibraryFilterStatus: 'Status',
  v2LibraryStatus: '{status, select, ready {Ready} working {At work} other {Failed}}',
  v2LibraryFilterKept: 'Kept',
  v2LibraryKept: '{kept, select, cloud {In the cloud} other {Only on this computer}}',
  v2LibraryAllCompanies: 'Show all companies',
  v2LibraryLayouts: 'Layout',
  v2LibraryLayout: '{layout, select, list {List} table {Table} other {Week}}',

  v2LibraryEmptyAll: 'Nothing recorded yet',
  v2LibraryRunning: 'Your recording will be here once you stop it',
  v2LibraryOpenRunning: 'Go to the recording',
  v2LibraryEmptyShared: 'Nobody has shared a recording with you',
  v2LibraryEmptyLocal: 'Nothing is kept only here',
  v2LibraryEmptyScope: 'Nothing here yet',
  v2LibraryNoMatch: 'No recording fits',
  v2LibraryClearFilters: 'Show all',
  v2LibraryLoadFailed: "Couldn't load your recordings",

  v2LibraryWeekBefore: 'The week before',
  v2LibraryWeekAfter: 'The week after',
  v2LibraryThisWeek: 'This week',
  v2LibraryWeekEmpty: 'Nothing was recorded in this week.',
  v2LibraryWeekNoneFit: 'No recording of this week fits the filters.',

  v2LibraryPreviewLabel: 'Preview',
  v2LibraryPreviewEmpty: 'Pick a recording to see it here.',
  v2LibraryPreviewOpen: 'Open',
  v2LibraryPreviewPlay: 'Play',
  v2LibraryPreviewAsk: 'Ask',
  v2LibraryPreviewActions: 'Action items',
  v2LibraryPreviewMorePeople: '{count, plural, other {and # more}}',
  v2LibraryLength: '{unit, select, h {{hours, number} h {minutes, number} min} other {{minutes, number} min}}',

  v2LibraryBulkSelected: '{count, plural, other {# selected}}',
  v2LibraryBulkClear: 'Clear the selection',
  v2LibraryBulkAsk: 'Ask AI about these',
  v2LibraryBulkShare: 'Share',
  v2LibraryBulkDownload: 'Download',
  v2LibraryBulkTranslate: 'Translate',
  v2LibraryBulkSync: 'Sync to cloud',
  v2LibraryBulkTrash: 'Move to trash',
  v2LibraryBulkRemoveFrom: 'Remove from {name}',
  v2LibraryBulkSkippedShared:
    'Left out {count, plural, one {# recording} other {# recordings}} shared with you or not in it.',
  v2CollectionsRemoveFailed: 'Could not take it out. Please try again.',
  v2CollectionsRemovedFrom: 'Removed from {name}',
  v2LibraryBulkNeedsCloud:
    'This works on your own finished recordings in the cloud, not on ones kept only on this computer or shared with you.',
  v2LibraryBulkNothingHere: 'None of these is kept only on this computer.',
  v2LibraryBulkNoTranscript: 'None of these has a transcript yet.',
  v2LibraryBulkNothingToTrash: 'None of these can be moved now.',

  v2LibraryBulkChatStarted: 'Chat started about {count, plural, one {# recording} other {# recordings}}',
  v2LibraryBulkSkippedCloud:
    'Left out {count, plural, one {# recording} other {# recordings}} kept only on this computer, shared with you or still in progress.',
  v2LibraryBulkAskFailed: 'Could not start the chat. Please try again.',

  v2LibraryBulkCollecting: 'Collecting the transcripts',
  v2LibraryBulkDownloadDialogTitle: 'Save the transcripts',
  v2LibraryBulkZipFiles: 'ZIP file',
  apiFileTypeText: 'Text file',
  apiFileTypeAll: 'All files',
  v2LibraryBulkDownloadSaved: 'Saved {count, plural, one {# transcript} other {# transcripts}}',
  v2LibraryBulkDownloadSomeFailed:
    '{count, plural, one {# transcript} other {# transcripts}} could not be read. Please try again.',
  v2LibraryBulkSkippedDownload:
    'Left out {count, plural, one {# recording} other {# recordings}} without a transcript yet.',
  v2LibraryBulkDownloadFailed: 'The transcripts were not saved. Please try again.',

  v2LibraryBulkSyncQueued: '{count, plural, one {# recording goes} other {# recordings go}} to the cloud',
  v2LibraryBulkSyncQueuedBody: 'They are sent one after the other.',
  v2LibraryBulkSyncSkipped: 'Left out {count, plural, one {# recording} other {# recordings}}.',
  v2LibraryBulkSyncNothing: 'There was nothing to send',
  v2LibraryBulkSyncFailed: 'The recordings were not sent. Please try again.',

  v2LibraryTrashTitle: 'Move {count, plural, one {# recording} other {# recordings}} to trash?',
  v2LibraryTrashBody: 'You can restore from Trash within {days, number} days.',
  v2LibraryBulkTrashing: 'Moving to trash',
  v2LibraryToastTrashed: 'Moved to trash',
  v2LibraryToastTrashedBody:
    '{count, plural, one {# recording is} other {# recordings are}} in Trash. You can restore from there.',
  v2LibraryToastTrashPartial:
    '{count, plural, one {# recording} other {# recordings}} could not be moved. Please try again.',
  v2LibraryToastTrashFailed: 'Nothing was moved to trash. Please try again.',

  v2LibraryRetryStarted: 'Transcription started again',
  v2LibraryRetryFailed: 'Could not start it again. Please try again.',

  v2LibraryShareTitle: 'Share {count, plural, one {# recording} other {# recordings}}',
  v2LibraryShareEmails: 'Invite people by email',
  v2LibraryShareInvite: 'Invite',
  v2LibraryShareCopyLinks: 'Copy links',
  v2LibraryShareInvalidEmails: 'Check these addresses: {emails}',
  shareModalInvalidEmail: 'This is not an e-mail address',
  v2LibraryShareInvited: 'Invited them to {count, plural, one {# recording} other {# recordings}}',
  v2LibraryShareInvitePartial:
    'They were not invited to {count, plural, one {# recording} other {# recordings}}. Please try again.',
  v2LibraryShareInviteFailed: 'Nobody was invited. Please try again.',
  v2LibraryShareLinksCopied: 'Copied {count, plural, one {# link} other {# links}}',
  v2LibraryShareLinksPartial:
    'Copied {count, plural, one {# link} other {# links}}. {failed, plural, one {# recording has} other {# recordings have}} none.',
  v2LibraryShareLinksFailed: 'The links were not copied',
  v2LibraryShareLinksByHand: 'The links work, but could not be copied. Copy them from here:',

  v2LibraryTrash: 'Trash',
  v2LibraryTrashEmpty: 'The trash is empty',
  v2LibraryTrashEmptyBody: 'Recordings that you move to trash wait here, and can be restored.',
  v2LibraryTrashLocalFailed: 'The trash of this computer could not be read.',
  v2LibraryTrashCloudFailed: 'The trash of your account could not be read.',
  v2LibraryTrashKeptUntil: 'Kept until {date}',
  v2LibraryTrashedOn: 'Moved here on {date}',
  v2LibraryRestore: 'Restore',
  v2LibraryRestoreAll: 'Restore all',
  v2LibraryRestoreAllTitle: 'Restore all {count, number} recordings?',
  v2LibraryRestoreAllBody: 'Everything in the trash goes back among your recordings.',
  v2LibraryBulkRestoring: 'Restoring',
  v2LibraryToastRestoredMany: '{count, plural, one {# recording is} other {# recordings are}} back.',
  v2LibraryToastRestorePartial:
    '{count, plural, one {# recording} other {# recordings}} could not be restored. Please try again.',
  v2LibraryUndo: 'Undo',
  v2LibraryRestoreNamed: 'Restore {name}',
  v2LibraryToastRestored: 'Restored',
  v2LibraryToastRestoredBody: '{name} is back among your recordings.',
  v2LibraryToastRestoreFailed: 'Could not restore. Please try again.',
  v2LibraryDeleteForever: 'Delete forever',
  v2LibraryDeleteForeverNamed: 'Delete {name} forever',
  v2LibraryDeleteForeverTitle: 'Delete this recording forever?',
  v2LibraryDeleteForeverBody:
    '{name}: its sound and text go for good. {film, select, yes {The film of your screen stays under Recent Sessions, on the page Record.} other {They are nowhere else.}}',
  v2LibraryToastDeletedForever: 'Deleted forever',
  v2LibraryToastDeletedForeverBody: '{name} is gone.',
  v2LibraryToastDeleteForeverFailed: 'Could not delete. Please try again.',
})
