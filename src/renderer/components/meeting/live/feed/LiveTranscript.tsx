/*
 * Connects the meeting store to the transcript feed: it picks the turns, the partial text and the
 * edit actions, and hands them on through a deferred value.
 */
import type { TranscriptTurn } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useDeferredValue } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { LiveTranscriptFeed } from './LiveTranscriptFeed'
import { useCloudCaptionTranslation } from './use-cloud-caption-translation'

/** The transcript of the meeting in the store. */
export function LiveTranscript({ onAddToNotes }: { onAddToNotes(turn: TranscriptTurn): void }) {
  // `useShallow` keeps the same object while the picked fields are unchanged. `useDeferredValue`
  // below relies on that: a new object at every render would start another background render each
  // time.
  const latest = useMeetingStore(
    useShallow((meeting) => ({
      turns: meeting.transcriptTurns,
      isListening: meeting.status === 'recording' && !meeting.awaitingCapture,
      speakerNames: meeting.speakerNames,
      partialText: meeting.partialTranscript,
      partialTailTurnId: meeting.partialTailTurnId,
      partialTailTurnOrder: meeting.partialTailTurnOrder,
      provisionalLineId: meeting.partialLineId,
      provisionalStartMs: meeting.partialStartMs,
      onEditTurn: meeting.correctTranscriptTurn,
      onSetSpeakerOverride: meeting.setTurnSpeakerOverride,
      onRenameSpeaker: meeting.setSpeakerName,
    })),
  )
  // Drawn in the background, so that a key in the notes never waits for the transcript.
  const transcript = useDeferredValue(latest)
  // Stays outside the deferred value, so a change in the translation control reaches the feed
  // without that delay.
  const translation = useCloudCaptionTranslation()
  return <LiveTranscriptFeed {...transcript} translation={translation} onTurnClick={onAddToNotes} />
}
