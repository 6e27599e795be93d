import type { PostProcessingStatusEvent } from '@bridge/namespaces/post-processing'
import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { useSubscription } from '@renderer/lib/use-subscription'
import { allIdsOf } from '@shared/recordings/copies'
import { useFindBar } from '../text/find/find-bar-store'
import { localTabKey, savedTranslationLanguage } from './language-tabs'
import { showLanguage } from './shown-language'
import { localTranslationsKey } from './use-reader-translations'

/** Shows a translation that this computer has finished. The main process gives a copy to the account. */
export function useFinishedTranslation({ id, here }: OpenRecording): void {
  useSubscription(desktop.postProcessing.onStatus, async (event: PostProcessingStatusEvent) => {
    const { status, transcriptId, targetLanguage, result } = event
    if (status !== 'completed' || !allIdsOf({ id, clientStagingId: here }).includes(transcriptId)) return
    // The find bar leaves with the original, and would take a half-typed correction with it.
    const isCorrecting = useFindBar.getState().isOpen
    // Whatever was changed, a translation that is shown may be the one.
    await queryClient.invalidateQueries({ queryKey: localTranslationsKey(id) })
    if (!targetLanguage || !result?.appliedToggles.includes('translation')) return

    const language = savedTranslationLanguage(targetLanguage, null)
    if (language && !isCorrecting) showLanguage(id, { key: localTabKey(language), language })
  })
}
