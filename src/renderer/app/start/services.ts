import { useAuthStore } from '@renderer/lib/account/auth-store'
import { startSessionServices } from '@renderer/lib/account/services'
import { logFailure } from '@renderer/lib/desktop'
import { initSentryRenderer } from '@renderer/lib/errors/reporting'
import { fetchTranscriptList, onCloudListRead } from '@renderer/lib/library/queries'
import { IS_NOTES_PANEL_WINDOW } from '@renderer/lib/navigation/notes-panel'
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
  // Without this the browser may delete our storage, and the backups in it, when the disk runs low.
  navigator.storage.persist().catch(logFailure('[Backup] The storage could not be made persistent:'))
  releaseBackupsAfterEachRead()
  void import('@renderer/lib/library-list/use-library-items').then(({ makeItemsAhead }) => makeItemsAhead())
  void prefetchWhenSignedIn()
  onEachSignIn(() =>
    import('@renderer/lib/upload/live-discard').then((discards) => discards.flushPendingLiveDiscards()),
  )
  onEachSignIn(async (userId) => {
    if (IS_NOTES_PANEL_WINDOW) return
    const { keepVocabularyCopies } = await import('@renderer/lib/vocabulary/keep-copies')
    keepVocabularyCopies(userId)
    const { refreshLocalCopy } = await import('@renderer/lib/ai/summary-style')
    await refreshLocalCopy(userId)
    const { offerLlmUpgrade } = await import('@renderer/lib/local-mode/llm-upgrade-notice')
    await offerLlmUpgrade().catch(logFailure('[Models] no newer version could be looked for:'))
  })
  onEachSignIn(() => import('@renderer/meeting/recovery/resume').then(({ resumeRecoveries }) => resumeRecoveries()))
  onEachSignIn(() => import('@renderer/components/transcribe/link/cloud-link').then((links) => links.resumeCloudLink()))
}

async function prefetchWhenSignedIn(): Promise<void> {
  await useAuthStore.getState().initialize()
  if (useAuthStore.getState().user) await prefetchTranscriptsList(queryClient, fetchTranscriptList)
}

/** Also for the user who is signed in when the page loads. */
function onEachSignIn(work: (userId: string) => unknown): void {
  useAuthStore.subscribe(({ user }, before) => {
    if (user && user.id !== before.user?.id) work(user.id)
  })
}

/** A backup whose recording the cloud lists has done its job. Rows from the cache prove nothing, so only a fresh list counts. */
function releaseBackupsAfterEachRead(): void {
  onCloudListRead((transcripts) => {
    import('@renderer/lib/recovery/release-backups')
      .then(({ releaseBackups }) => releaseBackups(transcripts))
      .catch(logFailure('[Backup] The backups could not be compared with the library:'))
  })
}
