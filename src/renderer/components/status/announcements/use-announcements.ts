/*
 * Supplies the announcements still to be shown and the function that dismisses one. The fetched
 * list is filtered by the ids dismissed in this session, which all users of the hook share through
 * a store and which are emptied at sign-out.
 */
import { desktop } from '@renderer/lib/desktop'
import { useEffectiveUiLanguage } from '@renderer/lib/i18n'
import { onSignOutCleanup } from '@renderer/lib/session/user-keys'
import { useSubscription } from '@renderer/lib/use-subscription'
import type { Announcement } from '@shared/cloud/announcements'
import { isNonEmptyText } from '@shared/json'
import { MINUTE } from '@shared/time/durations'
import { useQuery } from '@tanstack/react-query'
import { create } from 'zustand'
import { getActiveAnnouncements, markAnnouncementRead } from './requests'

const REFRESH_MS = 15 * MINUTE

/** Hidden at once, even when the request fails; it then shows again at the next start. */
const useDismissedIds = create<readonly string[]>(() => [])
// `true` replaces the state; merging, zustand's default, would turn the array into a plain object.
onSignOutCleanup(() => useDismissedIds.setState([], true))

export function useAnnouncements() {
  const dismissedIds = useDismissedIds()
  const lang = useEffectiveUiLanguage()
  // The language is part of the key, so changing it fetches a list of its own.
  const { data, refetch } = useQuery({
    queryKey: ['announcements', 'active', lang],
    queryFn: getActiveAnnouncements,
    refetchInterval: REFRESH_MS,
  })

  // The service on this computer asks for a speech model until there is one.
  useSubscription(desktop.offline.models.onComplete, () => void refetch())

  async function dismiss(id: string) {
    useDismissedIds.setState((ids) => [...ids, id], true)
    try {
      await markAnnouncementRead(id)
      // Only after the mark has been accepted, so that the new list can already reflect it.
      await refetch()
    } catch (error) {
      console.warn('[Announcements] could not be marked as read:', error)
    }
  }

  const unread = (data?.announcements ?? []).filter(
    (announcement) => isShowable(announcement) && !announcement.is_read && !dismissedIds.includes(announcement.id),
  )
  return { unread, dismiss }
}

function isShowable({ id, title, content }: Announcement): boolean {
  return isNonEmptyText(id) && isNonEmptyText(title) && typeof content === 'string'
}
