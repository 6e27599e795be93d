import { desktop, logFailure } from '@renderer/lib/desktop'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { localIdsOf, stagingIdOf } from '@shared/recordings/ids'

/** Takes over what another page of this window made of the notes. The ended meeting would else bring its old ones back. */
export async function changeNotesOfEndedMeeting(recordingId: string, enhancedNotes: string): Promise<void> {
  const { transcriptId } = useMeetingStore.getState()
  if (!transcriptId) return
  const stagingId = stagingIdOf(transcriptId)
  const ids = stagingId ? [...localIdsOf(stagingId), await findIdInCloud(transcriptId)] : [transcriptId]
  const meeting = useMeetingStore.getState()
  if (ids.includes(recordingId) && meeting.transcriptId === transcriptId) meeting.setEnhancedNotes(enhancedNotes)
}

/** A meeting of this computer may have gone to the cloud since its end. */
async function findIdInCloud(localId: string): Promise<string | null> {
  const notFound = logFailure('[Meeting] id in the cloud:')
  return (await desktop.transcript.resolveTranscriptId(localId).catch(notFound))?.transcriptId ?? null
}
