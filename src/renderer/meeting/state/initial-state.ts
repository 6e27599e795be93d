/*
 * Builds the state of a meeting that has not started yet: a fresh capture state with the meeting's
 * own fields around it. Each call makes new arrays and records, so two meetings never share them.
 */
import { createCaptureState } from '@renderer/lib/live/capture-state'
import type { MeetingState } from './meeting-state'

export function createMeetingState(): MeetingState {
  // Taken out because the spread below comes after `status: 'idle'` and would overwrite it.
  const { status, segments, transcript, ...capture } = createCaptureState()
  return {
    status: 'idle',
    meetingSessionId: null,
    title: null,
    attendees: [],
    calendarDescription: '',
    isOfflineMode: false,
    source: 'both',
    startCollections: [],
    awaitingCapture: false,

    ...capture,
    streamingSessionId: null,
    isMicMuted: false,
    startPhaseSinceMs: null,

    transcriptTurns: [],
    speakerNames: {},
    autoNamedSpeakerLabels: {},
    speakerOverrides: {},
    ownerSpeechName: null,
    ownerMicDismissed: {},
    speakerRelabels: [],

    bookmarks: [],
    selectedModelId: '',
    selectedTemplate: null,
    lastInjectedScaffold: null,
    transcriptId: null,
    enhancedNotes: null,
    errorMessage: null,
  }
}
