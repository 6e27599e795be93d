import { getT } from '@renderer/lib/i18n'
import { mergeOwnerMicOverrides } from '@renderer/lib/live/owner-mic'
import { isLocalAiModel } from '@renderer/lib/local-mode/default-ai-model'
import { getDesktopSetting } from '@renderer/lib/settings'
import { type SavedTurn, type SavePipelineInput, transcriptTextOf } from '@renderer/meeting/save/input'
import { resolveStreamingSessionId } from '@renderer/meeting/state/exit'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { getMeetingNotes, hasTypedNotes } from '@renderer/meeting/state/notes'
import { getMeetingRecorder } from '@renderer/meeting/state/state-handler'
import { sessionWords } from './words'

/** Everything about the meeting in the store but its sound. */
export function buildSaveInput(meetingSessionId: string, skipEnhance: boolean): SavePipelineInput {
  const meeting = useMeetingStore.getState()
  const { isOfflineMode, streamingSessionId, startCollections } = meeting
  const transcriptTurns = meeting.transcriptTurns.map(
    ({ text, speaker, startMs, endMs, turnOrder, recognizedText }): SavedTurn => ({
      text,
      speaker,
      startMs,
      endMs,
      turnOrder,
      recognizedText,
    }),
  )
  return {
    meetingSessionId,
    title: meeting.title?.trim() || getT(sessionWords).t('meetingAppUntitled'),
    attendees: meeting.attendees,
    notes: getMeetingNotes(),
    transcriptTurns,
    transcriptText: transcriptTextOf(transcriptTurns),
    speakerNames: meeting.speakerNames,
    autoNamedSpeakerLabels: meeting.autoNamedSpeakerLabels,
    speakerOverrides: mergeOwnerMicOverrides(meeting.transcriptTurns, meeting.speakerOverrides),
    templateId: meeting.selectedTemplate?.id ?? null,
    ...notesModels(),
    projectId: startCollections[0]?.id ?? null,
    skipEnhance,
    streamingSessionId: resolveStreamingSessionId({
      isOfflineMode,
      storedId: streamingSessionId,
      managerId: getMeetingRecorder().getSessionId(),
    }),
    ...(isOfflineMode && {
      isOfflineMode,
      offlineSessionId: streamingSessionId ?? undefined,
      offlineDurationSec: meeting.duration,
      offlineHasVideo: meeting.hasVideo,
      offlineHasTypedNotes: hasTypedNotes(),
      offlineCollectionIds: startCollections.map(({ id }) => id),
    }),
  }
}

/** Without a pick, a meeting kept on this computer takes the default AI model, which may be on this computer too. */
export function notesModels(): Pick<SavePipelineInput, 'modelId' | 'offlineLlmModelId'> {
  const { selectedModelId, isOfflineMode } = useMeetingStore.getState()
  const model = selectedModelId || (isOfflineMode ? getDesktopSetting('offline_default_ai_model') : undefined)
  return isLocalAiModel(model) ? { modelId: null, offlineLlmModelId: model } : { modelId: selectedModelId || null }
}
