import { useAuthStore } from '@renderer/lib/account/auth-store'
import { startSessionServices } from '@renderer/lib/account/services'
import { initSentryRenderer } from '@renderer/lib/errors/reporting'
import { fetchTranscriptList } from '@renderer/lib/library/queries'
import { queryClient } from '@renderer/lib/query-client'
import { preloadPages } from '../routes/pages'
import { markLaunch } from './launch-marker'
import { prefetchTranscriptsList } from './prefetch-transcripts'

/** What runs for as long as a page of the main window's kind lives. None of it waits for another. */
export function startPageServices(): void {
  initSentryRenderer()
  startSessionServices()
  markLaunch()
  void preloadPages()
  void prefetchWhenSignedIn()
  onEachSignIn(() =>
    import('@renderer/lib/upload/live-discard').then((discards) => discards.flushPendingLiveDiscards()),
  )
}

async function prefetchWhenSignedIn(): Promise<void> {
  await useAuthStore.getState().initialize()
  if (useAuthStore.getState().user) await prefetchTranscriptsList(queryClient, fetchTranscriptList)
}

/** Also for the user who is signed in when the page loads. */
function onEachSignIn(work: () => unknown): void {
  useAuthStore.subscribe(({ user }, before) => {
    if (user && user.id !== before.user?.id) work()
  })
}
