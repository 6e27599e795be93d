/*
 * Ties the transcript's model selector to the meeting store, translating between the store's empty
 * string and the selector's null, which both mean that no model is chosen.
 */
import { TranscriptModelSelector } from '@renderer/components/transcript/TranscriptModelSelector'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'

/** The meeting's AI model. */
export function ModelSelector() {
  const selectedModelId = useMeetingStore((meeting) => meeting.selectedModelId)
  const setSelectedModelId = useMeetingStore((meeting) => meeting.setSelectedModelId)
  return (
    <TranscriptModelSelector
      selectedModel={selectedModelId || null}
      onSelect={(model) => setSelectedModelId(model ?? '')}
    />
  )
}
