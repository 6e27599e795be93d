import { lazy, Suspense } from 'react'
import { useAnnouncements } from './use-announcements'

// They bring the Markdown reader with them, and most days there is nothing to announce.
const AnnouncementDialog = lazy(() => import('./AnnouncementDialog'))
const AnnouncementStrip = lazy(() => import('./AnnouncementStrip'))

/** The service's announcements. One banner and one dialog at a time; the next follows when it is dismissed. */
export function AnnouncementBanner() {
  const { unread, dismiss } = useAnnouncements()
  const banner = unread.find(({ display_mode }) => display_mode !== 'modal')
  const dialog = unread.find(({ display_mode }) => display_mode === 'modal')
  return (
    <Suspense>
      {banner && <AnnouncementStrip key={banner.id} announcement={banner} onDismiss={() => dismiss(banner.id)} />}
      {dialog && <AnnouncementDialog key={dialog.id} announcement={dialog} onDismiss={() => dismiss(dialog.id)} />}
    </Suspense>
  )
}
