/*
 * Holds the sentences a person reads when earlier recordings are offered again: those interrupted
 * before they were saved, and those saved without their AI notes. The keys cover the whole
 * exchange, from the header and the title and length of a recording through the choices to
 * recover, keep or discard to the reply when one of these fails. Code asks for a sentence by its
 * key and fills in the placeholders.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Placeholder names are part of the contract with the callers, so renaming one leaves a gap in the
 * sentence. `#` prints the count: 3 gives “3 recordings to recover”, while the header's `one`
 * branch leaves the number out.
 */
export const recoveryWords = defineWords('desktop', {
  meetingRecoveryRegion: '{count, plural, one {# recording} other {# recordings}} to recover',
  meetingRecoveryHeader:
    '{count, plural, one {A previous recording was interrupted} other {# previous recordings were interrupted}}',
  meetingRecoverySafe: 'What was recorded is safe on this computer.',
  meetingRecoveryNotesHeader:
    '{count, plural, one {A recording has no AI notes} other {# recordings have no AI notes}}',
  meetingRecoveryNotesSafe: 'Everything else is in your library.',
  meetingRecoveryHide: 'Hide for now. The recordings stay safe.',
  meetingRecoveryShowAll: 'Show all {count}',
  meetingRecoveryShowLess: 'Show less',
  meetingRecoveryUntitled: 'Recording',
  meetingRecoveryFallbackTitle: 'Recovered recording, {date}',
  meetingRecoveryDurationHourMin: '{hours, number} h {minutes} min',
  meetingRecoveryDurationMinSec: '{minutes} min {seconds} s',
  meetingRecoveryDurationSec: '{seconds} s',
  meetingRecoverySaveStuck: 'Not saved yet',
  meetingRecoveryNotesStuck: 'Saved without its AI notes',
  meetingRecoveryRecover: 'Recover',
  meetingRecoveryDiscard: 'Discard',
  meetingRecoveryKeepAnyway: 'Keep anyway',
  meetingRecoveryKept: 'The recording stays on this computer',
  meetingRecoveryKeptBody: 'Settings list it under Recording, in Kept copies.',
  meetingRecoveryKeepFailed: 'It is still offered here. Try again.',
  meetingRecoveryDiscardTitle: 'Discard this recording?',
  meetingRecoveryDiscardBody:
    'The sound, the transcript and your notes of “{title}” are deleted. This cannot be undone.',
  meetingRecoveryWriteNotes: 'Write them',
  meetingRecoveryKeepWithoutNotes: 'Keep as it is',
  meetingRecoveryWorking: 'Recovering. You can go on meanwhile.',
  meetingRecoveryWhere: 'Where should it be transcribed?',
  meetingRecoveryOnThisComputer: 'This computer',
  meetingRecoveryInCloud: 'Cloud',
  meetingRecoveryFailed: 'It could not be recovered now. The recording is still safe.',
  meetingRecoveryDiscardFailed: 'It could not be discarded.',
})
