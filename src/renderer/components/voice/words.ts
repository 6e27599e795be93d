/*
 * Defines the English texts for consent, recording, playback and deletion of voice samples, in two
 * sets under different names. Components fetch a set through `useT` and read single texts by key;
 * the play button, for one, takes its label from the first set, while the player takes its failure
 * message from the second.
 */
import { defineWords } from '@renderer/lib/i18n/define'

/**
 * Words in braces are filled in by the caller and must keep their names in every wording.
 * `recMore` also chooses its form by number: 1 gives "1 more second is enough", 4 gives "4 more
 * seconds are enough". `consentWhatBody` says that the recording is deleted, so it fits only a
 * consent version under which that holds; the same goes for the pair `recKept` and `recNotKept`.
 */
export const voiceWords = defineWords('voice', {
  consentTitleSelf: 'Let Quorvel know your voice',
  consentIntroSelf: 'Your name then stands beside your words by itself.',
  consentWhatBody:
    'From a short recording of your voice, Quorvel takes a measure of how you sound, your voiceprint. It then deletes the recording.',
  consentUseSelf: 'The voiceprint only finds your words in your own recordings.',
  consentNeverBody: 'It is never sold or shown to others, and nobody can speak with your voice by it.',
  consentOthersBody: 'Everybody in a recording is compared with you. Of the others nothing is kept.',
  consentKeepSelf: 'All of it stays in your account until you delete it.',
  consentDeleteSelf: 'You can do that here at any time.',
  consentVoluntarySelf: 'You choose. Everything else works without it.',
  consentPolicy: 'More in the {link}.',
  consentPolicyLink: 'privacy notice',
  consentCheckbox: 'I agree that Quorvel makes a voiceprint of my voice and keeps it',
  consentAgree: 'Agree and go on',
  consentNotNow: 'Not now',

  recPrompt: 'Read this aloud',
  recInstructions: 'As you usually speak, for about {seconds} seconds. The microphone is off until you start.',
  recText:
    'The ferry leaves at half past six. On clear mornings you can see the old pier from the deck, and the gulls come along for the first mile. Then it is quiet, and somebody pours the tea.',
  recStart: 'Start',
  recStop: 'Stop',
  recMore: '{seconds, plural, one {# more second is enough} other {# more seconds are enough}}',
  recEnough: 'That is enough',
  recLevel: 'How loud you are',
  recSample: 'Your sample',
  recSave: 'Save',
  recAgain: 'Again',
  recPlay: 'Play',
  recStopPlaying: 'Stop playing',
  recTooShort: 'That was too short. Talk for at least {min} seconds.',
  recFailed: 'Nothing was recorded.',
  recUploadFailed: 'The sample was not saved. Try again.',
  recKept: 'The recording is kept with your voiceprint, so that you can listen to it.',
  recNotKept: 'The recording is deleted as soon as the voiceprint is made.',
  recOpenSettings: 'Open settings',

  accessOffNotice: 'Your account no longer knows voices. What is stored can still be deleted.',

  purposeQuestion: 'Why do you want Quorvel to know voices?',
  purposeNotes: 'For the names in my notes',
  purposeCaptions: 'I’m deaf or hard of hearing and follow live captions',

  deleteFailed: 'That was not deleted. Try again.',
  cancel: 'Cancel',
})

/**
 * `voiceConsentWhatBodyKept` is the counterpart of `consentWhatBody` for a consent under which the
 * recording is kept. The two must not be swapped, since people agree to what they read here. A
 * denied microphone has three texts because the place to allow it differs by system. The other
 * microphone texts keep apart cases that call for different steps: connect one, close another
 * program, or end a recording.
 */
export const voiceDesktopWords = defineWords('desktop', {
  voiceConsentWhatBodyKept:
    'From a short recording of your voice, Quorvel takes a measure of how you sound, your voiceprint. It keeps the recording with it, so that you can listen to it.',
  voiceMicDeniedMac: 'Quorvel may not use the microphone. Allow it in System Settings, under Privacy.',
  voiceMicDeniedWindows: 'Quorvel may not use the microphone. Allow it in Settings, under Privacy.',
  voiceMicDeniedLinux: 'Quorvel may not use the microphone. Allow it in the settings of your system.',
  voiceMicNone: 'No microphone is connected.',
  voiceMicBusy: 'Another program uses the microphone. Close it first.',
  voiceRecordingElsewhere: 'Something is being recorded. End that first.',
  voiceRecUnsupported: 'This computer cannot record a sample.',
  voiceNoVoice: 'You could hardly be heard. Come closer and try again.',
  voiceTooManyTries: 'That was tried too often. Wait an hour, then save it again.',
  voiceSamplePlayFailed: 'The sample could not be played',
})
