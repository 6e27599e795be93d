/*
 * Makes the rows for the recording in progress, for the saves that follow a recording and for
 * recordings that wait to be recovered. The last two are linked: a failed save has its own row
 * only while the recovery count is zero. Saves can be dismissed once they have ended, whereas the
 * recovery row has no such button and stays until its count drops to zero.
 */
import { formatDurationSec } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import { PLACES } from '@renderer/lib/navigation/places'
import { formatElapsed, joinLine } from '@renderer/lib/progress/progress-line'
import type { ActivityInput } from '../input'
import { type ActivityItem, action } from '../items'
import { activityWords } from '../words'

export function recordingRows({ recording, actions }: ActivityInput): ActivityItem[] {
  if (!recording) return []
  const { t } = getT(activityWords)
  const { kind, paused, durationSec } = recording
  const row = {
    id: `recording:${kind}`,
    kind: 'recording',
    updatedAt: 0,
    onClick: () => actions.focusRecording(kind),
  } as const
  if (paused) return [{ ...row, status: 'waiting', title: t('activityPaused') }]
  return [
    { ...row, status: 'active', title: t('activityRecording', { kind }), subtitle: formatDurationSec(durationSec) },
  ]
}

export function saveRows({ saves, recovery, actions, now }: ActivityInput): ActivityItem[] {
  const { t } = getT(activityWords)
  // Once the row of the recordings to recover counts a failed save, it would need attention twice.
  const shown = saves.filter(({ phase }) => phase !== 'failed' || !recovery.count)
  return shown.map(({ phase, startedAt, updatedAt, ...save }) => {
    // The start time is part of the id, so dismissing one save does not hide a later one with the
    // same save id.
    const id = `save:${save.id}:${startedAt}`
    const row = {
      id,
      kind: 'save',
      title: save.title || t('activityRecording', { kind: 'meeting' }),
      updatedAt,
      // A failed save leads to the place for recovery, a running or finished one to the meetings.
      onClick: () => actions.navigate(phase === 'failed' ? PLACES.recover.href : PLACES.meetings.href),
    } as const
    const ended = { ...row, actions: [action('dismiss', () => actions.dismissItem(id))] }
    if (phase === 'done') return { ...ended, status: 'success', stage: t('activitySaved') }
    if (phase === 'failed') return { ...ended, status: 'failed', subtitle: t('activitySaveFailed') }
    // The elapsed time is worked out from the caller's clock, so it moves only when the rows are
    // derived again with a newer time.
    const stage = joinLine(t('activitySaving'), formatElapsed(now - startedAt))
    return { ...row, status: 'active', stage, indeterminate: true }
  })
}

export function recoveryRows({ recovery: { count }, actions }: ActivityInput): ActivityItem[] {
  if (!count) return []
  const { t } = getT(activityWords)
  return [
    {
      id: 'recovery',
      kind: 'recovery',
      status: 'failed',
      title: t('activityRecovery', { count }),
      subtitle: t('activityRecoveryBody'),
      updatedAt: 0,
      onClick: () => actions.navigate(PLACES.recover.href),
    },
  ]
}
