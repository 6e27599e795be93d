/** To whom the e-mail after a meeting goes, and the link in it. Whatever cannot be read is left out of the draft. */

import { logFailure } from '@renderer/lib/desktop'
import { readRecordingPeople } from '@renderer/lib/people/recording-people'
import { getTranscriptSharing } from '@renderer/lib/sharing/requests'

/** The people of the recording's calendar invite, as "Name <address>". */
export async function readInvitees(transcriptId: string): Promise<string[]> {
  return (await readRecordingPeople(transcriptId)).map(({ name, email }) => `${name ?? ''} <${email}>`)
}

/** Null for a recording that is not shared by a link. */
export async function readShareLink(transcriptId: string): Promise<string | null> {
  const sharing = await getTranscriptSharing(transcriptId).catch(logFailure('[export] no link in the draft:'))
  return sharing?.link_enabled ? sharing.link_url : null
}
