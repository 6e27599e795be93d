import { defineWords } from '@renderer/lib/i18n/define'

export const startScreenWords = defineWords('desktop', {
  startTitleLabel: 'Title',
  startTitlePlaceholder: 'What is it about? You can also name it later.',
  startButton: 'Start recording',
  startHintBoth: 'Records your microphone and everything the computer plays.',
  startHintMicrophone: 'Records your microphone only.',
  startNotesKept: 'The notes you typed are kept for the next start.',
  startOptions: 'Options',
  startSourceLabel: 'Sound',
  startSourceBoth: 'Microphone and computer',
  startSourceMicrophone: 'Microphone only',
  startMicrophoneLabel: 'Microphone',
  startLanguageLabel: 'Spoken language',

  startOnceCloud: 'Record on Cloud this time',
  startOnceLocal: 'Record on this computer this time',
  startRedownload: 'The transcription model needs downloading again.',
  startRedownloadAction: 'Download',
  startRedownloadFailed: 'The download failed. {reason}',
  startNotReadyTitle: 'This computer is not ready',
  startNotReadySetUp: 'It needs one download before it can transcribe.',
  startNotReadyDownloading: 'Its transcription model is still downloading.',
  startNotReadyCloud: 'You can record on Cloud this time: the sound is then sent there.',
  startNotReadyCloudAction: 'Record on Cloud',
  startNotReadySetUpAction: 'Set up',
})
