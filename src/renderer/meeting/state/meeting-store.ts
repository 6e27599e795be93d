import { setCaptionSpeakerNames } from '@renderer/lib/live/caption-feed'
import { createCaptureState, type SpeakerRelabel } from '@renderer/lib/live/capture-state'
import { pushRecordingStateToMain } from '@renderer/lib/live/main-state'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { type Milliseconds, toMilliseconds } from '@shared/time/durations'
import { create } from 'zustand'
import { closeMeetingRow } from './close-meeting-row'
import {
  type Bookmark,
  isLiveMeetingStatus,
  type MeetingCapture,
  type MeetingDetails,
  type MeetingState,
  type SelectedTemplate,
  type TranscriptTurn,
} from './meeting-state'
import { moveNames, nameOwner, nameSpeaker, nameTurn } from './speaker-names'
import { storeChangedNames } from './stored-names'
import { appendTurn, correctTurn, upsertTurn } from './turns'

export type MeetingStart = Partial<MeetingDetails> &
  Required<Pick<MeetingDetails, 'title' | 'detectionMethod'>> & { meetingSessionId: string }

interface MeetingActions {
  /** Forgets the last meeting, and makes this window the owner of the capture. */
  startMeeting(meeting: MeetingStart): void
  pauseMeeting(): void
  resumeMeeting(): void
  /** Closes the meeting's row. The caller clears the main process's recording state and starts the save. */
  stopMeeting(): void
  completeMeeting(transcriptId: string): void
  setError(message: string): void
  reset(): void

  /** Takes what the recording manager published. A new `startPhase` sets `startPhaseSinceMs`. */
  updateCapture(
    changes: Partial<Omit<MeetingCapture, 'startPhaseSinceMs'> & Pick<MeetingDetails, 'awaitingCapture'>>,
  ): void
  setAudioSourceDegraded(isDegraded: boolean, reason?: MeetingCapture['audioSourceDegradedReason']): void
  setIsReconnecting(isReconnecting: boolean, attempt?: number): void

  appendTranscriptTurn(turn: TranscriptTurn): void
  /** Replaces the turn with this id or order, or else appends it. */
  updateTranscriptTurnByTurnOrder(turn: TranscriptTurn): void
  correctTranscriptTurn(index: number, text: string): void
  /** `source` is `auto` for a name that the person did not type. */
  setSpeakerName(label: string, name: string, source?: 'auto'): void
  setTurnSpeakerOverride(turnOrder: number, name?: string | null): void
  setOwnerSpeechName(name: string | null): void
  /** Moves typed names along with their turns. The same list is applied only once. */
  applySpeakerRelabels(relabels: readonly SpeakerRelabel[]): void

  /** By default at the meeting's current time. */
  addBookmark(timestampMs?: Milliseconds): Bookmark
  markBookmarksInNotes(ids: readonly string[]): void
  setTitle(title: string | null): void
  setSelectedModelId(modelId: string): void
  setSelectedTemplate(template: SelectedTemplate | null): void
  setLastInjectedScaffold(scaffold: string | null): void
  setEnhancedNotes(notes: string | null): void
}

export type MeetingStore = MeetingState & MeetingActions

/** The meeting whose capture this window owns. Other windows learn of it from the main process's recording state. */
export const useMeetingStore = create<MeetingStore>((set, get) => {
  /** The recording manager repeats itself many times a second: only a real change reaches the subscribers. */
  function change(changes: Partial<MeetingState>): void {
    const fields = Object.keys(changes) as (keyof MeetingState)[]
    if (fields.some((field) => changes[field] !== get()[field])) set(changes)
  }

  function setPaused(paused: boolean): void {
    if (get().status !== (paused ? 'recording' : 'paused')) return
    set({ status: paused ? 'paused' : 'recording' })
    pushRecordingStateToMain({ paused })
  }

  /** Names the meeting, because another capture may have begun while this one was saved. */
  function end(outcome: Partial<MeetingState>): void {
    const { meetingSessionId } = get()
    set(outcome)
    if (meetingSessionId) pushRecordingStateToMain({ kind: 'none', endedSessionId: meetingSessionId })
  }

  const actions: MeetingActions = {
    startMeeting(meeting) {
      const given = Object.fromEntries(Object.entries(meeting).filter(([, value]) => value !== undefined))
      set({ ...actions, ...createMeetingState(), ...given, status: 'recording' }, true)
      const { meetingSessionId } = meeting
      const title = meeting.title ?? undefined
      pushRecordingStateToMain({ kind: 'meeting', meetingSessionId, title, startedAt: Date.now(), paused: false })
    },
    pauseMeeting: () => setPaused(true),
    resumeMeeting: () => setPaused(false),
    stopMeeting() {
      const { status, meetingSessionId } = get()
      set({ status: 'enhancing' })
      if (meetingSessionId && isLiveMeetingStatus(status)) closeMeetingRow(meetingSessionId)
    },
    completeMeeting: (transcriptId) => end({ status: 'completed', transcriptId }),
    setError: (errorMessage) => end({ status: 'error', errorMessage }),
    reset: () => set({ ...actions, ...createMeetingState() }, true),

    updateCapture(changes) {
      const isNewPhase = 'startPhase' in changes && changes.startPhase !== get().startPhase
      change(isNewPhase ? { ...changes, startPhaseSinceMs: changes.startPhase ? Date.now() : null } : changes)
    },
    setAudioSourceDegraded: (audioSourceDegraded, reason) =>
      change({ audioSourceDegraded, audioSourceDegradedReason: reason }),
    setIsReconnecting: (isReconnecting, attempt = 0) =>
      change({ isReconnecting, reconnectAttempt: isReconnecting ? attempt : 0 }),

    appendTranscriptTurn: (turn) => change({ transcriptTurns: appendTurn(get(), turn) }),
    updateTranscriptTurnByTurnOrder: (turn) => change({ transcriptTurns: upsertTurn(get(), turn) }),
    correctTranscriptTurn: (index, text) =>
      change({ transcriptTurns: correctTurn(get().transcriptTurns, index, text) }),
    setSpeakerName: (label, name, source) => change(nameSpeaker(get(), label, name, source)),
    setTurnSpeakerOverride: (turnOrder, name) => change(nameTurn(get(), turnOrder, name)),
    setOwnerSpeechName: (name) => change(nameOwner(get(), name)),
    applySpeakerRelabels(relabels) {
      if (relabels !== get().speakerRelabels) change(moveNames(get(), relabels))
    },

    addBookmark(timestampMs = toMilliseconds(get().duration)) {
      const bookmark = { id: crypto.randomUUID(), timestampMs, inNotes: false }
      set({ bookmarks: [...get().bookmarks, bookmark] })
      return bookmark
    },
    markBookmarksInNotes: (ids) =>
      set({ bookmarks: get().bookmarks.map((mark) => (ids.includes(mark.id) ? { ...mark, inNotes: true } : mark)) }),
    setTitle: (title) => change({ title }),
    setSelectedModelId: (selectedModelId) => change({ selectedModelId }),
    setSelectedTemplate: (selectedTemplate) => change({ selectedTemplate }),
    setLastInjectedScaffold: (lastInjectedScaffold) => change({ lastInjectedScaffold }),
    setEnhancedNotes: (enhancedNotes) => change({ enhancedNotes }),
  }

  return { ...actions, ...createMeetingState() }
})

/** Whether this window has a meeting that records or is paused. */
export function isMeetingLive(): boolean {
  return isLiveMeetingStatus(useMeetingStore.getState().status)
}

useMeetingStore.subscribe(storeChangedNames)

// A finished meeting stays in the store, while the next recording gives its labels to other people.
useMeetingStore.subscribe(({ speakerNames, status }, previous) => {
  if (speakerNames === previous.speakerNames && status === previous.status) return
  setCaptionSpeakerNames(isLiveMeetingStatus(status) ? speakerNames : {})
})

// A meeting that still records or saves stays: its sound would be lost.
onSignOutCleanup(() => {
  const { status, reset } = useMeetingStore.getState()
  if (status === 'completed' || status === 'error') reset()
})

function createMeetingState(): MeetingState {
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
    hasVideo: false,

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
