import { lazyPage } from './lazy-page'

/** One module for each page, in the order in which they are loaded ahead. */
export const pages = {
  home: lazyPage(() => import('@renderer/pages/home/HomePage')),
  signIn: lazyPage(() => import('@renderer/pages/sign-in/SignInPage')),
  library: lazyPage(() => import('@renderer/pages/library/LibraryPage')),
  record: lazyPage(() => import('@renderer/pages/record/RecordPage')),
  reader: lazyPage(() => import('@renderer/pages/reader/TranscriptDetailPage')),
  settings: lazyPage(() => import('@renderer/pages/settings/SettingsV2Page')),
  transcribe: lazyPage(() => import('@renderer/pages/transcribe/TranscribeHub')),
  calendar: lazyPage(() => import('@renderer/pages/calendar/CalendarWeekPage')),
  ask: lazyPage(() => import('@renderer/pages/ask/AskPage')),
  people: lazyPage(() => import('@renderer/pages/people/PeoplePage')),
  collections: lazyPage(() => import('@renderer/pages/collections/CollectionsPage')),
  collection: lazyPage(() => import('@renderer/pages/collections/CollectionPage')),
  meetingNotes: lazyPage(() => import('@renderer/pages/meeting-notes/MeetingNotesPage')),
  screenEditor: lazyPage(() => import('@renderer/pages/screen-editor/ScreenEditor')),
  recover: lazyPage(() => import('@renderer/pages/recover/RecoverableRecordings')),
  helpCenter: lazyPage(() => import('@renderer/pages/help/HelpCenterPage')),
  support: lazyPage(() => import('@renderer/pages/support/SupportPage')),
}

/** For developers, so it is never loaded ahead. */
export const kitPage = lazyPage(() => import('@renderer/pages/kit/KitPage'))

/** A start ends on one of the first two pages. The others follow one by one whenever there is nothing else to do. */
export async function preloadPages(): Promise<void> {
  await Promise.allSettled([pages.home.preload(), pages.signIn.preload()])
  for (const page of Object.values(pages)) {
    await new Promise((resolve) => requestIdleCallback(resolve))
    await Promise.allSettled([page.preload()])
  }
}
