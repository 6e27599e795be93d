/** The offer to restart for an update, which the main process makes when a meeting has ended. */

import { desktop } from '@renderer/lib/desktop'
import { getT } from '@renderer/lib/i18n'
import { dismissNotify, notify } from '@renderer/lib/notify'
import { useSubscription } from '@renderer/lib/use-subscription'
import { updateWords } from './words'

const UPDATE_AFTER_MEETING_TOAST_ID = 'update-after-meeting'

export function useUpdateAfterMeetingOffer(): void {
  useSubscription(desktop.update.onOfferAfterMeeting, ({ version }) => showUpdateAfterMeetingOffer(version))
  useSubscription(desktop.update.onOfferAfterMeetingWithdrawn, () => dismissNotify(UPDATE_AFTER_MEETING_TOAST_ID))
}

function showUpdateAfterMeetingOffer(version: string): void {
  const { t } = getT(updateWords)
  const { restartAfterMeeting, laterAfterMeeting } = desktop.update
  notify('info', t('updateAfterMeetingTitle', { version }), {
    id: UPDATE_AFTER_MEETING_TOAST_ID,
    body: t('updateAfterMeetingBody'),
    duration: Number.POSITIVE_INFINITY,
    action: {
      label: t('updateAfterMeetingRestart'),
      onClick: () =>
        restartAfterMeeting().catch((error) => console.warn('[Update] after-meeting restart failed:', error)),
    },
    cancel: {
      label: t('updateAfterMeetingLater'),
      onClick: () =>
        laterAfterMeeting(version).catch((error) => console.warn('[Update] after-meeting later failed:', error)),
    },
  })
}
