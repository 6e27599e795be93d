import { NOTES_SAVED_EVENT } from '@renderer/components/notes/contract'
import { cn } from '@renderer/components/ui/cn'
import { useNetworkState } from '@renderer/lib/cloud/use-network-state'
import { useT } from '@renderer/lib/i18n'
import type { Translator } from '@renderer/lib/i18n/translator'
import { useNow } from '@renderer/lib/use-now'
import { saveEvents } from '@renderer/meeting/save/events'
import { isCurrentMeeting } from '@renderer/meeting/session/session-store'
import { type Milliseconds, SECOND } from '@shared/time/durations'
import { useEffect, useState } from 'react'
import { windowWords } from '../words'

const JUST_NOW_SECONDS = 5

export function SaveStatusBadge({ className }: { className?: string }) {
  const { t } = useT(windowWords)
  const { isOnline } = useNetworkState()
  const now = useNow(JUST_NOW_SECONDS * SECOND)
  const [savedAt, setSavedAt] = useState<Milliseconds | 'saving' | null>(null)

  useEffect(() => {
    const onSaved = () => setSavedAt(Date.now())
    window.addEventListener(NOTES_SAVED_EVENT, onSaved)
    const unsubscribe = saveEvents.on('save-event', ({ type, sessionId }) => {
      if (!isCurrentMeeting(sessionId)) return
      if (type === 'upload-start') setSavedAt('saving')
      if (type === 'upload-complete') onSaved()
    })
    return () => {
      window.removeEventListener(NOTES_SAVED_EVENT, onSaved)
      unsubscribe()
    }
  }, [])

  if (savedAt === null) return null
  return (
    <span className={cn('truncate text-note text-tx3 tabular-nums', className)}>
      {savedAt === 'saving'
        ? t('saveBadgeSaving')
        : isOnline
          ? formatSavedAgo(now - savedAt, t)
          : t('saveBadgeOffline')}
    </span>
  )
}

export function formatSavedAgo(ageMs: Milliseconds, t: Translator<typeof windowWords>['t']): string {
  const seconds = Math.floor(ageMs / SECOND)
  if (seconds < JUST_NOW_SECONDS) return t('saveBadgeSavedJustNow')
  if (seconds < 60) return t('saveBadgeSavedSecondsAgo', { count: seconds })
  return t('saveBadgeSavedMinutesAgo', { count: Math.floor(seconds / 60) })
}
