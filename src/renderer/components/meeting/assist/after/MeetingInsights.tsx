import { fetchCritique } from '@renderer/meeting/ai/helpers'
import { readRunOptions, readTranscriptRequest } from '@renderer/meeting/ai/meeting-context'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useQuery } from '@tanstack/react-query'
import { useHelpersAvailable } from '../use-helpers-available'
import { MeetingCritiqueCard } from './MeetingCritiqueCard'
import { WhyExtractionCard } from './WhyExtractionCard'

/** The cards under the notes. Without `aiNotes`, as after a save without AI, no AI is asked until the person does. */
export function MeetingInsights({ aiNotes }: { aiNotes: string | null }) {
  const notes = aiNotes ?? ''
  const sessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const hasWords = useMeetingStore((meeting) => meeting.transcriptTurns.some(({ text }) => text.trim()))
  const isAvailable = useHelpersAvailable()
  const { data } = useQuery({
    queryKey: ['meeting-ai', sessionId, 'critique'],
    queryFn: ({ signal }) => {
      const agenda = useMeetingStore.getState().calendarDescription
      return fetchCritique({ ...readTranscriptRequest(), notes, agenda }, { ...readRunOptions(), signal })
    },
    enabled: isAvailable && notes.trim() !== '',
    staleTime: Infinity,
  })
  if (!hasWords) return null

  return (
    <>
      {data?.critique && <MeetingCritiqueCard critique={data.critique} />}
      <WhyExtractionCard />
    </>
  )
}
