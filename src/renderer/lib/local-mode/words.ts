import { defineWords } from '@renderer/lib/i18n/define'

export const localModeWords = defineWords('desktop', {
  localSetupNoBridge: 'Local Mode can only be set up in the Quorvel application.',
  engineSmokeFailed: 'The speech engine was downloaded, but it does not start on this computer.',
  localModelsEngineFailed: 'The speech engine was not installed',
  v2SettingsSaveFailed: 'The change was not saved',
  localJobFileGone: 'The file is no longer there. Put it back or choose it again.',
  localJobCutShort: 'Quorvel closed before this was finished. You can try again.',
  localJobFailed: 'The transcription did not finish. Your file is unchanged, so you can try again.',

  llmUpgradeTitle: 'There is a newer version of {model}',
  llmUpgradeBody: 'The one on this computer works until the new one is here, and is then removed.',
  llmUpgradeGet: 'Download ({size})',
  llmUpgradeKeep: 'Keep this one',

  localWorkTask:
    '{task, select, summary {Summary} chapters {Chapters} question {Answer} translation {Translation} test {Test} polish {Polishing the text} tidy {Tidying the notes} names {Finding names} decisions {Finding decisions} check {Checking the transcript} speakers {Finding speakers} transcribe {Transcript} other {Working}}',
  localWorkJobName: '{task}: {subject}',
  localAiOnCpu: 'The CPU is working this out, which takes longer. Nothing was sent to the cloud.',
})

/** What the engines on this computer are doing, and what waits for them. */
export const localWorkWords = defineWords('desktop', {
  localWorkTask: localModeWords.messages.localWorkTask,
  localWorkJobName: localModeWords.messages.localWorkJobName,
  localWorkWaitingForMeeting: 'The rest waits until your meeting ends.',
  localWorkAfterMeeting: 'This follows when your meeting is over.',
  txChatWaitingForWork: 'Your question waits until this computer has finished “{name}”.',
  txChatWaitingForMeeting: 'Your question waits until your meeting ends.',
})
