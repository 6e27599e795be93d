import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { slideHitHref } from '@renderer/lib/screen/slides/hits'
import { useSlideSearch } from '@renderer/lib/screen/slides/use-slide-search'
import { useLocalSearch } from '@renderer/lib/search/use-local-search'
import { localIdOf } from '@shared/recordings/ids'
import { clockText } from '@shared/time/clock'
import { AudioLines, type LucideIcon, Presentation, TextQuote } from 'lucide-react'
import { frameWords } from '../words'
import { firstMatches } from './matching'

const MOST_RECORDINGS = 8
const MOST_PLACES_SAID = 5
/** Shown before anything is typed. */
const NEWEST_RECORDINGS = 3

export interface SearchResult {
  href: string
  label: string
  /** Where it is. */
  detail?: string
  icon: LucideIcon
}

interface Found {
  groups: { title: string; results: SearchResult[] }[]
  /** More may come. */
  pending: boolean
}

/** What the palette offers for a query. Places come first, because a short query mostly means one. */
export function useSearchGroups(query: string): Found {
  const { t } = useT(frameWords)
  const loaded = useTranscripts().data ?? []
  const slideSearch = useSlideSearch(query)
  const localSearch = useLocalSearch(query, { limit: 2 * MOST_PLACES_SAID })
  const isEmpty = query.trim() === ''

  const allPlaces = Object.values(PLACES).map((place) => ({ ...place, label: t(place.label) }))
  const places = {
    title: t('searchPlaces'),
    results: firstMatches(allPlaces, ({ label }) => label, query, allPlaces.length),
  }

  const found = firstMatches(loaded, ({ fileName }) => fileName, query, isEmpty ? NEWEST_RECORDINGS : MOST_RECORDINGS)
  const recordings = {
    title: t('searchRecordings'),
    results: found.map(({ id, fileName }) => ({
      href: recordingHref(id),
      label: fileName || t('searchUntitled'),
      icon: AudioLines,
    })),
  }

  // A hit without an excerpt is one of a title, which is among the recordings above.
  const said = localSearch.data?.hits.filter(({ excerpt }) => excerpt !== null) ?? []
  const local = {
    title: t('searchLocal'),
    results: said.slice(0, MOST_PLACES_SAID).map(({ clientStagingId, transcriptId, excerpt, title, atSeconds }) => ({
      href: recordingHref(transcriptId ?? localIdOf(clientStagingId), atSeconds ?? 0),
      label: excerpt ?? '',
      detail: `${title || t('searchUntitled')}${atSeconds === null ? '' : `, ${clockText(atSeconds)}`}`,
      icon: TextQuote,
    })),
  }

  const slideResults = (slideSearch.data?.hits ?? []).map((hit) => ({
    href: slideHitHref(hit),
    label: hit.excerpt,
    detail: `${hit.title || t('searchUntitled')}, ${clockText(hit.atSeconds)}`,
    icon: Presentation,
  }))
  const slides = {
    title: t('searchSlides'),
    // All slides of a recording that is only on this computer open the same page.
    results: slideResults.filter((each, index) => slideResults.findIndex(({ href }) => href === each.href) === index),
  }

  const groups = isEmpty ? [recordings, places] : [places, recordings, local, slides]
  return {
    groups: groups.filter(({ results }) => results.length > 0),
    pending: slideSearch.pending || localSearch.pending,
  }
}
