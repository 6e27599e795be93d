/*
 * Gathers the texts of the local mode views: the choice of where to transcribe, the sentence on
 * what leaves this computer, the set-up dialog, and the questions about keeping a recording here
 * or its text in the cloud. Other code refers to them by key: OFFLINE_LOCK_COPY holds one as a
 * plain string, and setUpLocalMode turns several into the messages of its errors. A renamed key
 * must therefore be changed there as well.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { localModeWords } from '@renderer/lib/local-mode/words'

/**
 * The shared messages are spread first, so a key repeated below replaces the shared text. Braces
 * hold slots in the ICU message form. A plural picks by number: a count of 1 gives "about 1
 * minute", 5 gives "about 5 minutes". A select picks by name, and "other" catches each value
 * without a branch of its own: in whatLeavesHere that is the sentence that everything goes to the
 * cloud, so an unknown value promises too little privacy rather than too much. In whatLeavesCloud
 * "other" speaks of a download, so a new kind of start needs its own branch.
 */
export const localModeViewWords = defineWords('desktop', {
  ...localModeWords.messages,

  routingLabel: 'Where to transcribe',
  routingCloud: 'Cloud',
  routingCloudNote: 'Uploaded, and transcribed on our servers.',
  routingLocal: 'This computer',
  routingSetUp: 'Set up local transcription',
  routingDownloading: 'Downloading models',
  routingDownloadingPercent: 'Downloading models ({percent}%)',
  routingUnavailable: 'Unavailable',
  routingLockNoModels: 'No speech model is on this computer. Get one in Settings, under Local Mode.',
  v2StartUploadLocal: 'Transcribed here, also without a connection.',
  v2StartUploadLocalPace:
    'Transcribed here. An hour of audio takes about {count, plural, one {# minute} other {# minutes}}.',

  whatLeavesHere:
    '{what, select, nothing {Nothing of the recording leaves this computer.} words {Cloud AI reads the words, as you allowed. The recording itself stays on this computer.} text {The text and your notes go to the cloud. The recording itself stays on this computer.} sound {The text, your notes and the sound go to the cloud.} other {Everything goes to the cloud: the text, your notes and the recording itself.}}',
  whatLeavesCloud:
    '{start, select, meeting {The sound goes to the cloud as you speak, and the recording is kept there.} film {The sound goes to the cloud as you speak, and the video of your screen afterwards. Both are kept there.} screen {Nothing leaves this computer until you send it.} file {The whole file goes to the cloud, and is kept there.} other {This computer downloads the sound, and sends it to the cloud.}}',
  whatLeavesChange: 'Change',

  localSetupTitle: 'Set up Local Mode',
  localSetupBody: 'After one download this computer writes down recordings by itself, also offline.',
  localSetupEngine: 'Speech engine',
  localSetupEngineNote: 'The program that listens',
  localSetupModel: 'Speech model',
  localSetupModelNote: 'Picked for this computer',
  localSetupDownloading: 'Downloading',
  localSetupDownloadingPercent: 'Downloading, {percent}%',
  localSetupWaiting: 'Waiting for another download',
  localSetupExtracting: 'Unpacking',
  localSetupVerifying: 'Checking that it works',
  localSetupStepDone: 'Ready',
  localSetupMore: 'Speakers and summaries need further models. They are in Settings, under Local Mode.',
  localSetupStart: 'Set up',
  localSetupLater: 'Not now',
  localSetupHide: 'Continue in the background',
  localSetupDone: 'Local Mode is ready',
  localSetupFailed: 'Local Mode was not set up',
  localSetupNoList: 'The list of models could not be fetched. Check your connection and try again.',
  localSetupNoModel: 'No speech model is on offer right now. Try again later.',
  localSetupDownloadCancelled: 'The download was cancelled.',
  localSetupDownloadFailed: 'The speech model was not downloaded.',

  localKeepAskTitle: 'Keep the text in the cloud too?',
  localKeepAskBody:
    'This recording is only on this computer. With its text in the cloud you can read it on your other devices; the audio stays here. Your answer also holds for new recordings.',
  localKeepAskHere: 'Only on this computer',
  localKeepAskCloud: 'Also keep the text in the cloud',

  optOutTitle: 'Keep it only on this computer?',
  optOutBody:
    'This recording will never go to the cloud. You cannot open it on another device, and if this computer is lost, so is the recording.',
  optOutConfirm: 'Keep it only here',

  offlineDisabled: 'This needs a connection. You are offline.',

  localStartTipTitle: 'This computer can transcribe it, too',
  localStartTipBody: 'Choose This computer, and it works without a connection. You decide what goes to the cloud.',
})
