/*
 * Builds the word table for the recording page: mode cards, tabs, controls of a live recording,
 * its status labels, and the warnings about the computer's sound. The words for places and for
 * interruptions are spread into the same table, so a component that loads this one can look up all
 * three sets through a single translator. The code only assembles and exports that object.
 */
import { defineWords } from '@renderer/lib/i18n/define'
import { placeWords } from '@renderer/lib/navigation/words'
import { interruptionWords } from '@renderer/meeting/state/words'

/**
 * The order of the spreads decides who wins: a later key replaces an earlier one of the same name,
 * so interruption words override place words, and a key written below overrides both without
 * notice. The page's own texts have no placeholders, so they can be looked up by key alone.
 */
export const recordWords = defineWords('desktop', {
  ...placeWords.messages,
  ...interruptionWords.messages,

  recordSubtitle: 'Bot-free meetings, screen capture, or 1-to-1 dictation',
  recordCardMeetingTitle: 'Meeting',
  recordCardMeetingSubtitle: 'Your microphone and everything the computer plays.',
  recordCardScreenTitle: 'Screen Recording',
  recordCardScreenSubtitle: 'A window or a whole screen, with sound.',
  recordCardLiveTitle: 'Live Recording',
  recordCardLiveSubtitle: 'Just your voice, written down as you talk.',
  recordSide: 'Meetings and recordings',
  recordComingUp: 'Coming up',
  recordUntitledMeeting: 'Untitled meeting',
  recordRecent: 'Recent recordings',
  recordUntitled: 'Untitled recording',

  recordBack: 'Back to recording modes',
  recordTabMeeting: 'Meeting',
  recordTabLive: 'Live',
  recordTabScreen: 'Screen',
  recordStopLiveFirst: 'Stop the live recording first.',
  recordStopScreenFirst: 'Stop the screen recording first.',

  recordLiveStart: 'Start recording',
  recordLivePause: 'Pause',
  recordLiveResume: 'Resume',
  recordLiveStop: 'Stop',
  recordLiveOpen: 'Open transcript',
  recordLocalOn: 'Quorvel Local',
  recordLocalOnTitle: 'This computer transcribes. Press to use the cloud.',
  recordUseLocal: 'Use this computer',
  recordLocalOffTitle: 'The cloud transcribes. Press to use this computer.',
  recordStatusIdle: 'Ready',
  recordStatusConnecting: 'Starting',
  recordStatusRecording: 'Recording',
  recordStatusPaused: 'Paused',
  recordStatusProcessing: 'Saving',
  recordStatusComplete: 'Finished',
  recordStatusError: 'The recording has stopped.',

  systemAudioAtRisk: 'The computer’s sound can’t be recorded.',
  systemAudioAtRiskBody: 'A meeting gets your microphone only. Restart Quorvel to try again.',
  systemAudioDegraded: 'The computer’s sound may not be recorded.',
  systemAudioDegradedBody: 'Watch its level when the meeting begins, or restart Quorvel first.',
  elevatedCaptureWarning:
    'Quorvel runs as administrator, so Windows may keep other applications’ sound from it. Start it normally to record calls.',
  elevatedCaptureDismiss: 'Hide this warning',
})
