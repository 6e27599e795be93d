import { useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { PLACES } from '@renderer/lib/navigation/places'
import { AudioLines, type LucideIcon } from 'lucide-react'
import { frameWords } from '../words'
import { firstMatches } from './matching'

const MOST_RECORDINGS = 8
/** Shown before anything is typed. */
const NEWEST_RECORDINGS = 3

export interface SearchResult {
  href: string
  label: string
  icon: LucideIcon
}

/** What the palette offers for a query. Places come first, because a short query mostly means one. */
export function useSearchGroups(query: string): { title: string; results: SearchResult[] }[] {
  const { t } = useT(frameWords)
  const loaded = useTranscripts().data ?? []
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

  return (isEmpty ? [recordings, places] : [places, recordings]).filter(({ results }) => results.length > 0)
}
