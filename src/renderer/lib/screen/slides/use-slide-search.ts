import type { SlideHits } from '@bridge/namespaces/screenshot-text'
import { useT } from '@renderer/lib/i18n'
import { type TypedSearch, type TypedSearchOptions, useTypedSearch } from '@renderer/lib/search/use-typed-search'
import { useMemo } from 'react'
import { slideLinesByRecording } from './hits'
import { searchSlideText } from './requests'
import { slideWords } from './words'

/** As many as the main process gives at a time. */
const MOST_HITS = 100

/** Finds slides by the words on them. */
export function useSlideSearch(query: string, options?: TypedSearchOptions): TypedSearch<SlideHits> {
  return useTypedSearch(['slide-search'], searchSlideText, query, options)
}

/** For each recording in the cloud that has the words on a slide, a line that says where. Null when none has. */
export function useSlideLines(query: string): Map<string, string> | null {
  const { t } = useT(slideWords)
  const hits = useSlideSearch(query, { limit: MOST_HITS }).data?.hits
  return useMemo(
    () => (hits?.length ? slideLinesByRecording(hits, (time) => t('v2SearchOnSlide', { time })) : null),
    [hits, t],
  )
}
