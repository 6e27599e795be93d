import { defineWords } from '@renderer/lib/i18n/define'

export const audioWords = defineWords('desktop', {
  libMicNoAccess:
    'The microphone could not be opened. Check that it is connected and that Quorvel may use it, then try again.',
  libMicNoSamples: 'The microphone sends nothing. Reconnect it or choose another one, then try again.',
  libMicAllZero: 'The microphone sends only silence. Unmute it or choose another one, then try again.',
  libMicAborted: 'The microphone check was cancelled.',
  libSystemAudioUnavailable: 'Computer audio could not be recorded. Record with the microphone instead.',
  libNoAudioSource: 'There is nothing to record from. Connect a microphone, then try again.',
})
