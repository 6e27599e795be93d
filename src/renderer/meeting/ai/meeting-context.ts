/** What the AI helpers read of this window's meeting. */
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { getDesktopSetting } from '@renderer/lib/settings'
import { buildTranscriptForLLM } from '@renderer/meeting/state/llm-transcript'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes } from '@renderer/meeting/state/notes'
import type { TranscriptRequest } from '@shared/live-ai/helper'
import { attendeeDisplayName } from '@shared/speakers/attendees'
import type { RunOptions } from './helper-run'
import { notesForModel } from './helpers'

/** Read anew for every scan of a running meeting. */
export interface ScanContext extends TranscriptRequest {
  /**
   * Counts turns rather than text, so a scan can tell whether enough has been said; the
   * suggestions need three.
   */
  transcriptTurnCount: number
  userNotes: string
  meetingSessionId: string | null
}

/**
 * Reads the store at the moment of the call. Attendees are turned into display names, so a model
 * sees a name where the store may hold an e-mail address.
 */
export function readTranscriptRequest(): TranscriptRequest {
  const { transcriptTurns, speakerNames, title, attendees } = useMeetingStore.getState()
  return {
    transcriptText: buildTranscriptForLLM(transcriptTurns, speakerNames),
    meetingTitle: title ?? undefined,
    attendees: attendees.map(attendeeDisplayName),
  }
}

export function readScanContext(): ScanContext {
  const { transcriptTurns, meetingSessionId } = useMeetingStore.getState()
  const userNotes = notesForModel(getMeetingNotes())
  return { ...readTranscriptRequest(), transcriptTurnCount: transcriptTurns.length, userNotes, meetingSessionId }
}

/** The on-device choice for this meeting, else that of the settings. Undefined means the cloud. */
export function readHelperModel(): string | undefined {
  const choices = [useMeetingStore.getState().selectedModelId, getDesktopSetting('offline_default_ai_model')]
  // A cloud model picked for the meeting is passed over, not obeyed: if the settings name an
  // on-device model, that one is returned.
  return choices.find(isLocalAiModel)
}

export function readRunOptions(): RunOptions {
  const { meetingSessionId, transcriptId } = useMeetingStore.getState()
  // The ids and the model are fixed here, so a run that outlasts its meeting is still judged by
  // the meeting it began in.
  return { recording: { meetingSessionId, transcriptId }, modelId: readHelperModel() }
}
