import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { slideHitHref } from '@renderer/lib/screen/slides/hits'
import { useSlideSearch } from '@renderer/lib/screen/slides/use-slide-search'
import { clockText } from '@shared/time/clock'
import { AudioLines, type LucideIcon, Presentation } from 'lucide-react'
import { frameWords } from '../words'
import { firstMatches } from './matching'

const MOST_RECORDINGS = 8
/** Shown before anything is typed. */
const NEWEST_RECORDINGS = 3

export interface SearchResult {
  href: string
  label: string
  /** Where it is. */
  detail?: string
  icon: LucideIcon
}

/** What the palette offers for a query. Places come first, because a short query mostly means one. */
export function useSearchGroups(query: string): { title: string; results: SearchResult[] }[] {
  const { t } = useT(frameWords)
  const loaded = useTranscripts().data ?? []
  const { data: slidesFound } = useSlideSearch(query)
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

  const slideResults = (slidesFound?.hits ?? []).map((hit) => ({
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

  return (isEmpty ? [recordings, places] : [places, recordings, slides]).filter(({ results }) => results.length > 0)
}
