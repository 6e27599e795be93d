import type { PostProcessingStatusEvent } from '@bridge/namespaces/post-processing'
import { desktop } from '@renderer/lib/desktop'
import { queryClient } from '@renderer/lib/query-client'
import type { OpenRecording } from '@renderer/lib/reader/open-recording'
import { readPlaceInText, showPlaceInText } from '@renderer/lib/reader/place-in-text'
import { useSubscription } from '@renderer/lib/use-subscription'
import { allIdsOf } from '@shared/recordings/copies'
import { useFindBar } from '../text/find/find-bar-store'
import { localTabKey, savedTranslationLanguage } from './language-tabs'
import { showLanguage } from './shown-language'
import { localTranslationsKey } from './use-reader-translations'

/** The field for a name, or the open menu with the speakers. */
const SPEAKER_BEING_NAMED = '[data-reader-transcript] :is(input, [aria-expanded=true])'

/** Shows a translation that this computer has finished. The main process gives a copy to the account. */
export function useFinishedTranslation({ id, here }: OpenRecording): void {
  useSubscription(desktop.postProcessing.onStatus, async (event: PostProcessingStatusEvent) => {
    const { status, transcriptId, targetLanguage, result } = event
    if (status !== 'completed' || !allIdsOf({ id, clientStagingId: here }).includes(transcriptId)) return
    // The find bar and the name of a speaker leave with the text on screen, also half-typed.
    const isCorrecting = useFindBar.getState().isOpen || document.querySelector(SPEAKER_BEING_NAMED) !== null
    // Whatever was changed, a translation that is shown may be the one.
    await queryClient.invalidateQueries({ queryKey: localTranslationsKey(id) })
    if (!targetLanguage || !result?.appliedToggles.includes('translation')) return

    const language = savedTranslationLanguage(targetLanguage, null)
    if (!language || isCorrecting) return
    const place = readPlaceInText()
    showLanguage(id, { key: localTabKey(language), language })
    if (place) showPlaceInText(place)
  })
}
