/** A meeting's screen video while the editor has it: until then, and afterwards, it is on its way into the meeting. */
import { getT } from '@renderer/lib/i18n'
import { notify } from '@renderer/lib/notify'
import { runMeetingVideoAttach } from '@renderer/meeting/screen/attach'
import {
  type MeetingVideoLink,
  meetingVideoLinkFor,
  nextAttachStep,
  putMeetingVideoLink,
  removeMeetingVideoLink,
  updateMeetingVideoLink,
} from '@renderer/meeting/screen/links'
import { screenEditorWords } from './words'

/** Keeps a video that is not part of the meeting yet from joining it as it is. */
export function holdMeetingVideo(meetingSessionId: string): void {
  const link = meetingVideoLinkFor(meetingSessionId)
  const isWaiting = link?.state === 'ready' && nextAttachStep(link) !== 'done'
  if (isWaiting) updateMeetingVideoLink(meetingSessionId, { state: 'editing' })
}

/** The person is done with it. A video that the editor does not hold stays as it is. */
export function finishMeetingVideoStep(meetingSessionId: string): void {
  const link = meetingVideoLinkFor(meetingSessionId)
  if (link?.state !== 'editing') return
  updateMeetingVideoLink(meetingSessionId, { state: link.engine === 'local' ? 'kept-local' : 'ready' })
  void runMeetingVideoAttach()
}

export function discardMeetingVideo(link: MeetingVideoLink): void {
  const { t } = getT(screenEditorWords)
  removeMeetingVideoLink(link.meetingSessionId)
  notify('success', t('meetingVideoDiscarded'), {
    body: t('meetingVideoDiscardedBody'),
    action: { label: t('meetingVideoUndo'), onClick: () => restore(link) },
  })
}

function restore(link: MeetingVideoLink): void {
  putMeetingVideoLink(link.state === 'editing' ? { ...link, state: 'ready' } : link)
  void runMeetingVideoAttach()
}
