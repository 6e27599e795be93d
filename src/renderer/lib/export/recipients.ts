/** To whom the e-mail after a meeting goes, and the link in it. What cannot be read is left out. */
import { logFailure } from '@renderer/lib/desktop'
import { readRecordingPeople } from '@renderer/lib/people/queries'
import { getTranscriptSharing } from '@renderer/lib/sharing/requests'

/** Everybody in the recording's calendar invite, as "Name <address>". */
export async function readInvitees(transcriptId: string): Promise<string[]> {
  return (await readRecordingPeople(transcriptId)).map(({ name, email }) => `${name ?? ''} <${email}>`)
}

/** Undefined unless the recording is shared. Invited people alone also get there: the page behind it tells them where. */
export async function readShareLink(transcriptId: string): Promise<string | undefined> {
  const sharing = await getTranscriptSharing(transcriptId).catch(logFailure('[export] the link could not be read:'))
  return (sharing?.link_enabled && sharing.link_url) || undefined
}
