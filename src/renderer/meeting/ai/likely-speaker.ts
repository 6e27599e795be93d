/** The live speaker tracker's own guesses at who an unnamed voice is. */
import type { LiveSpeakerUpdate } from '@shared/speakers/live-update'

type Snapshot = (Pick<LiveSpeakerUpdate, 'speakers' | 'cloud'> & { off?: boolean }) | null | undefined

interface LikelySpeaker {
  trackerLabel: string
  profileId: string
  /** Empty for the person at this computer. */
  name: string
  you: boolean
}

/** `label` is a turn's. In a cloud meeting the tracker knows that voice under a label of its own. */
export function likelySpeakerFor(
  snapshot: Snapshot,
  label: string | null | undefined,
  isCloudMeeting: boolean,
): LikelySpeaker | null {
  if (!snapshot || snapshot.off || !label) return null
  const trackerLabel = isCloudMeeting ? snapshot.cloud?.byCloud[label] : label
  const speaker = snapshot.speakers.find((each) => each.label === trackerLabel)
  if (!speaker?.likely || speaker.name || speaker.you || speaker.person) return null
  const you = speaker.likely.kind === 'you'
  const name = you ? '' : (speaker.likely.name?.trim() ?? '')
  return you || name ? { trackerLabel: speaker.label, profileId: speaker.likely.profileId, name, you } : null
}
