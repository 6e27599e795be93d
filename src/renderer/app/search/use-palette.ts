import { dispatchPaletteAsk } from '@renderer/lib/ai/palette-ask'
import { shortcutLabel } from '@renderer/lib/appearance'
import { dayLabel } from '@renderer/lib/dates'
import { commonWords, getT, useT } from '@renderer/lib/i18n'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { collectionHref, LOCAL_MODE_SETTINGS, personHref } from '@renderer/lib/navigation/paths'
import { PLACES } from '@renderer/lib/navigation/places'
import { useGoTo } from '@renderer/lib/navigation/use-go-to'
import { nameInList } from '@renderer/lib/reader/display-name'
import { slideHitHref } from '@renderer/lib/screen/slides/hits'
import { useSlideSearch } from '@renderer/lib/screen/slides/use-slide-search'
import { looksLikeQuestion } from '@renderer/lib/search/question'
import { useLocalSearch } from '@renderer/lib/search/use-local-search'
import { useServerSearch } from '@renderer/lib/search/use-server-search'
import { SEARCH_MIN_CHARS } from '@renderer/lib/search/use-typed-search'
import type { TypedRecording } from '@shared/cloud/search'
import { localIdOf } from '@shared/recordings/ids'
import { excerptOf, searchTerms } from '@shared/text/search'
import { clockText } from '@shared/time/clock'
import type { Seconds } from '@shared/time/durations'
import {
  AudioLines,
  CircleHelp,
  Cloud,
  Layers,
  Link2,
  type LucideIcon,
  Mic,
  Monitor,
  Presentation,
  ScanText,
  Sparkles,
  TextQuote,
  Upload,
  UserRound,
} from 'lucide-react'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { type NewAction, openNewAction } from '../sidebar/new-actions'
import { askTargetFor, planAsk } from './ask'
import { firstMatches } from './matching'
import { searchWords } from './words'

const MOST_OF_EACH = 5
const FIRST_MOMENTS = 3
const MOST_MOMENTS = 50

export interface PaletteRow {
  /** The same for as long as it leads to the same thing, so that what arrives never moves the selection. */
  id: string
  icon: LucideIcon
  label: string
  /** When it was recorded, or how much it holds. */
  detail?: string
  /** What was said, or read on a slide. */
  excerpt?: string
  /** Where that is. */
  place?: string
  /** The key that chooses it from anywhere. */
  shortcut?: string
  /** Returns true to keep the palette open. */
  choose(): boolean | undefined
}

interface PaletteGroup {
  id: string
  title?: string
  note?: string
  rows: PaletteRow[]
}

interface Palette {
  groups: PaletteGroup[]
  terms: string[]
  /** The first row is what Enter means, whatever else may come. */
  isFirstRowSure: boolean
  pending: boolean
  slow: boolean
  failed: boolean
  hasResults: boolean
  /** There may be more places in the transcripts than are shown. */
  isCutShort: boolean
}

export function usePalette(typed: string): Palette {
  const { t, locale } = useT(searchWords)
  const goTo = useGoTo()
  const place = useLocation()
  const query = typed.trim()
  const [lookedInside, setLookedInside] = useState({ query: '', showsAll: false })
  const isInside = query !== '' && lookedInside.query === query
  const known = useTranscripts().data ?? []
  const cloud = useServerSearch(query, { limit: MOST_OF_EACH })
  const inside = useServerSearch(query, { limit: MOST_MOMENTS, includeMoments: true, enabled: isInside })
  const here = useLocalSearch(query, { limit: MOST_OF_EACH })
  const slides = useSlideSearch(query, { limit: MOST_OF_EACH })

  const leadTo = (href: string) => () => void goTo(href)
  const titleOf = (title: string | null, id: string | null) => {
    const row = title ? known.find((each) => each.id === id && each.fileName === title) : undefined
    return row ? nameInList(row) : title || t('v2SearchUntitled')
  }

  const places = placesOf(t)
    .filter(({ label }) => !query || startsAWord(label, query))
    .map(({ href, ...row }): PaletteRow => ({ id: href, ...row, choose: leadTo(href) }))

  const actions = ACTIONS.map(
    ([action, icon, label]): PaletteRow => ({
      id: `new-${action}`,
      icon,
      label: t(label),
      choose: () => void openNewAction(action, goTo),
    }),
  ).filter(({ label }) => !query || startsAWord(label, query))
  const commands: PaletteGroup[] = [
    { id: 'go-to', title: t('searchPlaces'), rows: places },
    { id: 'do', title: t('v2SearchDo'), rows: actions },
  ]
  if (!query) {
    return {
      groups: commands,
      terms: [],
      isFirstRowSure: true,
      pending: false,
      slow: false,
      failed: false,
      hasResults: true,
      isCutShort: false,
    }
  }

  const terms = cloud.data?.terms.length ? cloud.data.terms : searchTerms(query)
  const hits = here.data?.hits ?? []
  const hitOf = new Map(hits.flatMap((hit) => (hit.transcriptId ? [[hit.transcriptId, hit] as const] : [])))
  // Without a connection, the titles that were loaded before.
  const listed: Omit<TypedRecording, 'duration'>[] = cloud.failed
    ? firstMatches(
        known.filter(({ isDesktopOnly }) => !isDesktopOnly),
        ({ fileName }) => fileName,
        query,
        MOST_OF_EACH,
      ).map(({ id, fileName, createdAt }) => ({ id, title: fileName, createdAt }))
    : (cloud.data?.recordings ?? [])
  const recordings = listed.map(({ id, title, createdAt, said }): PaletteRow => {
    const hit = hitOf.get(id)
    const moment = hit?.excerpt ? hit : said && { excerpt: excerptOf(said.text, terms), atSeconds: said.atSec }
    return {
      id: `recording-${id}`,
      icon: AudioLines,
      label: titleOf(title, id),
      detail: dayLabel(createdAt, locale),
      ...placeOf(moment),
      choose: leadTo(recordingHref(id, moment?.atSeconds ?? undefined)),
    }
  })

  // One that is in the account too stands there once.
  const shown = new Set(listed.map(({ id }) => id))
  const local = hits
    .filter(({ transcriptId }) => !transcriptId || !shown.has(transcriptId))
    .map((hit): PaletteRow => {
      const id = hit.transcriptId ?? localIdOf(hit.clientStagingId)
      return {
        id: `recording-${id}`,
        icon: TextQuote,
        label: titleOf(hit.title, id),
        detail: dayLabel(hit.createdAt, locale),
        ...placeOf(hit),
        choose: leadTo(recordingHref(id, hit.atSeconds ?? undefined)),
      }
    })

  const people = (cloud.data?.people ?? []).map(
    ({ name, recordingCount: count }): PaletteRow => ({
      id: `person-${name}`,
      icon: UserRound,
      label: name,
      detail: t('v2SearchRecordingCount', { count }),
      choose: leadTo(personHref(name)),
    }),
  )
  const collections = (cloud.data?.collections ?? []).map(
    ({ id, name, memberCount: count }): PaletteRow => ({
      id: `collection-${id}`,
      icon: Layers,
      label: name,
      detail: t('v2SearchRecordingCount', { count }),
      choose: leadTo(collectionHref(id)),
    }),
  )
  const slideRows = (slides.data?.hits ?? []).map((hit): PaletteRow => {
    const href = slideHitHref(hit)
    return {
      id: `slide-${href}`,
      icon: Presentation,
      label: hit.title || t('v2SearchUntitled'),
      excerpt: hit.excerpt,
      place: t('v2SearchOnSlide', { time: clockText(hit.atSeconds) }),
      choose: leadTo(href),
    }
  })

  const allMoments = (isInside && inside.data?.moments) || []
  const moments = allMoments.slice(0, lookedInside.showsAll ? undefined : FIRST_MOMENTS).map(
    ({ recording, atSec, text }): PaletteRow => ({
      id: `moment-${recording.id}-${atSec}`,
      icon: TextQuote,
      label: recording.title || t('v2SearchUntitled'),
      detail: dayLabel(recording.createdAt, locale),
      excerpt: excerptOf(text, terms),
      place: clockText(atSec),
      choose: leadTo(recordingHref(recording.id, atSec)),
    }),
  )

  const ask: PaletteGroup = {
    id: 'ask',
    rows: [
      {
        id: 'ask',
        icon: Sparkles,
        label: t(askTargetFor(place) === 'library' ? 'v2SearchAskLibrary' : 'v2SearchAskRecording', { query }),
        choose() {
          const asked = planAsk(query, place)
          if (asked.kind === 'event' && dispatchPaletteAsk(query)) return
          const plan = asked.kind === 'event' ? planAsk(query, { pathname: '/', search: '', state: null }) : asked
          if (plan.kind === 'navigate') goTo(plan.to, plan)
        },
      },
    ],
  }

  const look = { id: 'inside', icon: ScanText, shortcut: shortcutLabel(t('v2SearchEnter')) }
  const last: PaletteRow[] = []
  if ((!isInside || inside.failed) && query.length >= SEARCH_MIN_CHARS) {
    const choose = () => {
      if (isInside) inside.searchAgain()
      else setLookedInside({ query, showsAll: false })
      return true
    }
    last.push({ ...look, label: t('v2SearchInside', { query }), choose })
  } else if (allMoments.length > moments.length) {
    const choose = () => {
      setLookedInside({ query, showsAll: true })
      return true
    }
    last.push({ ...look, label: t('v2SearchAllMoments', { count: allMoments.length }), choose })
  }

  const isQuestion = looksLikeQuestion(query)
  const results: PaletteGroup[] = [
    ...commands,
    { id: 'recordings', title: t('v2SearchRecordings'), rows: recordings },
    { id: 'people', title: t('v2ShellPeople'), rows: people },
    { id: 'collections', title: t('v2ShellCollections'), rows: collections },
    { id: 'local', title: t('v2ShellOnThisComputer'), note: t('v2SearchSentNever'), rows: local },
    { id: 'slides', title: t('v2SearchSlides'), rows: slideRows },
    { id: 'moments', title: t('v2SearchMoments'), rows: moments },
  ]
  const searches = [cloud, here, slides, ...(isInside ? [inside] : [])]
  const ordered = isQuestion ? [ask, ...results] : [...results, ask]
  return {
    groups: [...ordered, { id: 'last', rows: last }].filter(({ rows }) => rows.length > 0),
    terms,
    isFirstRowSure: isQuestion || places.length + actions.length > 0,
    pending: searches.some(({ pending }) => pending),
    slow: searches.some(({ slow }) => slow),
    failed: cloud.failed || here.failed || inside.failed,
    hasResults: results.some(({ rows }) => rows.length > 0),
    isCutShort: isInside && inside.data?.momentsStatus === 'timed_out',
  }
}

const ACTIONS = [
  ['record', Mic, 'newMenuRecord'],
  ['screen', Monitor, 'newMenuScreen'],
  ['upload', Upload, 'newMenuUpload'],
  ['link', Link2, 'newMenuLink'],
  ['cloud', Cloud, 'newMenuCloud'],
] as const satisfies [NewAction, LucideIcon, string][]

type Translate = ReturnType<typeof useT<typeof searchWords>>['t']

function placesOf(t: Translate): { href: string; icon: LucideIcon; label: string }[] {
  const { home, calendar, ask, all, local, people, settings } = PLACES
  const inSettings = (section: string) => getT(commonWords).t('labelled', { label: t(settings.label), value: section })
  return [
    ...[home, calendar, ask, all, local, people, settings].map((place) => ({ ...place, label: t(place.label) })),
    { href: LOCAL_MODE_SETTINGS, icon: settings.icon, label: inSettings(t('v2SearchGoLocalMode')) },
    { href: '/settings?section=shortcuts', icon: settings.icon, label: inSettings(t('v2SearchGoShortcuts')) },
    { href: '/help', icon: CircleHelp, label: t('v2ShellHelp') },
  ]
}

/** "set" means Settings, but "ten" does not mean "Listen". */
function startsAWord(label: string, query: string): boolean {
  const words = (text: string) => ` ${searchTerms(text).join(' ')}`
  return words(label).includes(words(query))
}

function placeOf(moment: { excerpt: string | null; atSeconds: Seconds | null } | undefined) {
  if (!moment?.excerpt) return {}
  return { excerpt: moment.excerpt, place: moment.atSeconds === null ? undefined : clockText(moment.atSeconds) }
}
