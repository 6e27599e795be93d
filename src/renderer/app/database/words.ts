import { defineWords } from '@renderer/lib/i18n/define'

export const databaseWords = defineWords('desktop', {
  dbUnavailableTitle: 'Quorvel could not open your library',
  dbUnavailableSafe: 'Nothing is deleted.',
  dbUnavailableBody: 'A fix is on its way, and a restart puts it in place.',
  dbUnavailableCheck: 'Check that the disk has room and that Quorvel may write to it, then restart.',
  dbUnavailableIfOurs: 'If the fault is ours, a fix is on its way and arrives here.',
  dbUnavailableRestart: 'Restart now',
  dbUnavailableLooking: 'Looking for the fix',
  dbUnavailableFetching: 'Fetching the fix',
  dbUnavailableReady: 'The fix is here',

  dbDamagedTitle: 'The library on this computer is damaged',
  dbDamagedBody: 'Until it is repaired, some things may be missing or fail to save. A restart repairs it.',
  dbDamagedRestart: 'Restart and repair',

  localWorkFailedTitle: 'Quorvel did not start completely',
  localWorkFailedBody:
    'Your recordings are safe, but this computer can’t transcribe, summarise or send them until a restart. ({reason})',
  localWorkFailedRestart: 'Restart',

  dbRecoveryTitle: 'Your library was repaired',
  dbRecoveryTitleNothing: 'Your library starts afresh',
  dbRecoveryAll: 'The library on this computer was damaged. Everything that could be read in it is saved.',
  dbRecoveryPart: 'The library on this computer was damaged. A part of it is saved; the rest could not be read.',
  dbRecoveryNothing: 'The library on this computer was damaged, and nothing in it could be read.',
  dbRecoveryMeetings: 'Meetings',
  dbRecoveryNotes: 'Notes',
  dbRecoveryLocalRecordings: 'Recordings on this computer',
  dbRecoveryCloudRecordings: 'Recordings from your account',
  dbRecoverySaved: '{count, plural, one {# saved} other {# saved}}',
  dbRecoverySavedInPart: '{count, plural, one {# saved} other {# saved}}, some may be missing',
  dbRecoveryUntouched: 'Your sound and video files are untouched, and what is in your account comes back by itself.',
  dbRecoveryBackup: 'The damaged file is kept for a month, in case support needs it:',
  dbRecoveryBackupForGood: 'The damaged file is kept, in case support can find more in it:',
  dbRecoveryContinue: 'Continue',
})
