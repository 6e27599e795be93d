import { defineWords } from '@renderer/lib/i18n/define'

export const liveWords = defineWords('desktop', {
  liveTimerLabel: 'Recorded time',
  liveMicLevel: 'Microphone level',
  liveSystemLevel: 'Level of the computer’s sound',
  liveAnnounceStarted: 'Recording started',
  liveAnnouncePaused: 'Recording paused',
  liveAnnounceResumed: 'Recording resumed',

  meetingHeroPausedLine: 'Paused. Nothing is being recorded.',
  meetingHeroListening: 'Listening',
  meetingHeroSpeakingNamed: '{name} is speaking',
  meetingHeroSpeakingAnon: 'Somebody is speaking',

  meetingStartPhasePreparing: 'Getting ready…',
  meetingStartPhaseMic: 'Opening the microphone…',
  meetingStartPhaseSystem: 'Opening the computer’s sound…',
  meetingStartPhaseMicAndSystem: 'Opening the microphone and the computer’s sound…',
  meetingStartPhaseModel: 'Sound is already being saved. Loading the speech model…',
  meetingStartPhaseModelSlow: 'Sound is already being saved. The speech model takes longer the first time.',
  meetingStartPhaseConnecting: 'Connecting to the cloud…',
  meetingStartPhaseStillWorking: 'Still working.',

  v2MeetingAddCollection: 'Add',
  v2LiveSpeakersAfter: 'Speakers come after the meeting',
  liveSpeakersAfterTooltip: 'Who said what is worked out once you stop.',
  liveSpeakerStrip: 'Who has spoken: {names}',
  liveWarningCount: '{count, plural, one {# notice} other {# notices}}',

  livePreviewOff: 'Live preview is off',
  livePreviewAside: 'The live preview stepped aside to keep the recording smooth',
  livePreviewBody: 'Everything is still recorded, and the transcript is there when you stop.',
  livePreviewShow: 'Show live preview',
  livePreviewFailed: 'The live preview could not be shown. The recording goes on.',

  livePanelLabel: 'Notes and Ask',
  livePanelNotes: 'Notes',
  livePanelAsk: 'Ask',
  livePanelAskHint: 'Ask about this meeting',
  livePanelSkip: 'Skip the transcript',
  livePanelShowSplit: 'Show Notes and Ask together',
  livePanelShowTabs: 'Show Notes and Ask as tabs',
  livePanelWidth: 'Width of the notes',
  livePanelSplit: 'Height of the notes',
  liveAskTextSmaller: 'Smaller text',
  liveAskTextLarger: 'Larger text',
})
