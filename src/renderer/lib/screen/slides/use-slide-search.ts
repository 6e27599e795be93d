import type { SlideHits } from '@bridge/namespaces/screenshot-text'
import { type TypedSearch, type TypedSearchOptions, useTypedSearch } from '@renderer/lib/search/use-typed-search'
import { searchSlideText } from './requests'

/** Finds slides by the words on them. */
export function useSlideSearch(query: string, options?: TypedSearchOptions): TypedSearch<SlideHits> {
  return useTypedSearch('slide-search', searchSlideText, query, options)
}
