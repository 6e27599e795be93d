/*
 * Finds out why a question could not be answered now, and shows that reason with ways out of it.
 * The hook joins a query, which depends on the meeting, phase, model and cloud decision, with a
 * direct look at the transcript. Its result is a message key, which the text component translates.
 */
import type { MessageKey } from '@renderer/lib/i18n'
import { useT } from '@renderer/lib/i18n'
import { findRefusal } from '@renderer/meeting/ai/ask/ask-meeting'
import type { AskPhase } from '@renderer/meeting/ai/ask/types'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { SECOND } from '@shared/time/durations'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useCloudAiDecision } from '../use-cloud-ai-decision'
import { WaysOut } from './Answer'
import { askBarWords } from './words'

const LOOK_AGAIN_AFTER = 5 * SECOND

/** Why a question would not be answered now, or null. Undefined until that is known. */
export function useRefusal(phase: AskPhase): MessageKey<typeof askBarWords> | null | undefined {
  const meetingSessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const modelId = useMeetingStore((meeting) => meeting.selectedModelId)
  // Words still being recognised count as well as finished turns, but blank text does not. The
  // selector gives a boolean, so new words redraw nothing once there are some.
  const hasWords = useMeetingStore(
    ({ transcriptTurns, partialTranscript }) =>
      partialTranscript.trim() !== '' || transcriptTurns.some(({ text }) => text.trim()),
  )
  const isCloudAllowed = useCloudAiDecision().data?.allowed
  // A change in any part of the key starts a new lookup. Meanwhile the previous result stands in,
  // so the text does not flicker.
  const { data: refusal } = useQuery({
    queryKey: ['meeting-ai', meetingSessionId, 'refusal', phase, modelId, isCloudAllowed],
    queryFn: findRefusal,
    staleTime: 0,
    placeholderData: keepPreviousData,
    // Looks again every five seconds while there is a refusal, and stops once the result is null.
    refetchInterval: ({ state }) => (state.data ? LOOK_AGAIN_AFTER : false),
  })
  // The lack of words is reported only when nothing else refuses. Undefined passes through, so
  // "not known yet" is not mistaken for "no words".
  return refusal === null && !hasWords ? 'meetingAskNoTranscript' : refusal
}

/** Stands in place of the questions to click, so that nobody asks in vain. */
export function RefusalText({ refusal }: { refusal: MessageKey<typeof askBarWords> }) {
  const { t } = useT(askBarWords)
  return (
    <div className="flex flex-wrap items-center gap-2 text-pretty text-small text-tx2">
      {t(refusal)}
      <WaysOut needsModel={refusal === 'meetingAskNoModel'} />
    </div>
  )
}
