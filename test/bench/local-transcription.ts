/*
 * Transcribes an audio file through the page's own bridge, and returns the time it took with the
 * stored segments.
 */
import type { HubTranscribeRequest, QueueJobUpdateEvent } from '@bridge/namespaces/offline/hub'
import type { RunningApp } from '@test/journeys/support/running-app'
import { readStoredTranscript } from '@test/journeys/support/stored-transcript'

/** The time runs from the page's request until it hears that the job has ended. */
export async function storeTranscript(
  app: RunningApp,
  audioPath: string,
  models: Pick<HubTranscribeRequest, 'sttModelId'>,
) {
  const page = await app.mainPage()
  const startedAt = performance.now()
  const ending = await page.evaluate(
    (request) =>
      new Promise<QueueJobUpdateEvent>((resolve, reject) => {
        // Listens before it asks, so that even a very quick job cannot end unheard. A failed or
        // cancelled job also resolves; only a refused request rejects.
        const { hub } = desktopAPI.offline
        hub.onJobUpdate((event) => ['completed', 'failed', 'cancelled'].includes(event.type) && resolve(event))
        hub.transcribeFile(request).then((reply) => reply.ok || reject(new Error(reply.error)), reject)
      }),
    { ...models, audioPath, cloudSyncOptedOut: true, force: true },
  )
  // The clock is read before the transcript, which stays out of the time.
  return { ms: performance.now() - startedAt, segments: readStoredTranscript(app.userDataDir, ending).segments }
}
