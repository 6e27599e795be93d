import { useT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { type Invited, inviteNameOptions } from '@renderer/lib/people/model'
import { refreshPeopleAndShares, useRecordingPeople } from '@renderer/lib/people/queries'
import { setPersonEmail } from '@renderer/lib/people/requests'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { attendeeName, peopleAttendees } from '@shared/speakers/attendees'
import type { ReaderSpeaker } from './who-spoke'
import { speakerColumnWords } from './words'

/** The names that a voice may have: those of the invited people, and of the speakers, since one may have two voices. */
export function useKnownNames({ id, kept, detail }: OpenRecording, rows: readonly ReaderSpeaker[]) {
  const inAccount = useRecordingPeople(kept === 'cloud' ? id : null)
  const guests = peopleAttendees(detail.attendeeNames ?? [])
  const saved = guests.map((attendee) => ({ name: attendeeName(attendee), email: null }))
  const people: Invited[] = inAccount.length > 0 ? inAccount : saved
  const spoken = rows.flatMap(({ name }) => name ?? [])
  const all = inviteNameOptions([...people, ...spoken.map((name) => ({ name, email: null }))], [], Infinity)
  return { invited: inviteNameOptions(people, spoken), all }
}

/** Links an invited address to the speaker who has just got that name. It never throws. */
export function useConfirmSpeakerEmail() {
  const { t } = useT(speakerColumnWords)
  return async (name: string, email: string): Promise<void> => {
    try {
      await setPersonEmail(name, email, 'confirm')
      refreshPeopleAndShares()
      notify('success', t('v2ReaderSpeakerLinkedToast', { name, email }))
    } catch (error) {
      console.warn('[People] linking the speaker address failed:', error)
      notify('error', t('v2ReaderSpeakerLinkFailed', { name }))
    }
  }
}
