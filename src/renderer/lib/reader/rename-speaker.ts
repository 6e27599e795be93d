import { sendJson } from '@renderer/lib/cloud/client'
import { confirmed } from '@renderer/lib/cloud/confirmed'
import { apiPath } from '@renderer/lib/cloud/path'
import { desktop } from '@renderer/lib/desktop'
import { writeOptimistically } from '@renderer/lib/optimistic'
import { queryClient } from '@renderer/lib/query-client'
import { queryKeys } from '@renderer/lib/query-keys'
import type { SpeakerRename } from '@shared/cloud/speakers'
import type { TranscriptDetail, TranscriptSpeaker } from '@shared/cloud/transcripts'
import type { OpenRecording } from './open-recording'

/** Names a voice in the whole recording. An empty name clears the old one. Resolves with whether it was saved. */
export async function renameSpeaker(
  { id, stagingId }: Pick<OpenRecording, 'id' | 'stagingId'>,
  speaker: TranscriptSpeaker,
  name: string,
): Promise<boolean> {
  const queryKey = queryKeys.transcript(id)
  const rowIn = (detail?: TranscriptDetail) => detail?.speakers.find(({ label }) => label === speaker.label)
  try {
    await writeOptimistically({
      read: () => rowIn(queryClient.getQueryData(queryKey))?.displayName ?? null,
      show: (displayName) =>
        queryClient.setQueryData(queryKey, (detail?: TranscriptDetail) => detail && withName(detail, displayName)),
      value: name || null,
      save: () => (stagingId ? saveHere() : saveInCloud()),
    })
    return true
  } catch (error) {
    console.error('Failed to update speaker name:', error)
    return false
  } finally {
    void queryClient.invalidateQueries({ queryKey })
    void queryClient.invalidateQueries({ queryKey: queryKeys.transcripts })
  }

  function withName(detail: TranscriptDetail, displayName: string | null): TranscriptDetail {
    const row = rowIn(detail)
    return { ...detail, speakers: detail.speakers.map((each) => (each === row ? { ...each, displayName } : each)) }
  }

  async function saveHere() {
    const reply = stagingId && (await desktop.offline.queue.setSpeakerName(stagingId, speaker.label, name))
    if (!reply || !reply.ok) throw new Error(reply ? reply.error : 'This recording is not on this computer')
  }

  async function saveInCloud() {
    const speakers: SpeakerRename[] = [{ id: speaker.id || speaker.label, displayName: name }]
    confirmed(await sendJson('PATCH', apiPath`/transcripts/${id}/speakers`, { speakers }), { success: true })
  }
}
