import { formatDate, parseDate } from '@renderer/lib/dates'
import { getT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { startOfRow } from '@renderer/lib/library/recording-start'
import { recordingNameWords } from './words'

/** What an upload from this computer was called before it had a name. */
const PLACEHOLDER = /^offline-(?:[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}|oc1-[\da-f]{32})/i

const UNTITLED_MEETING = 'Untitled Meeting'

interface NameSources {
  fileName?: string | null
  sessionName?: string | null
  /** Of the file on this computer. */
  localFileName?: string | null
  createdAt?: unknown
}

export function isOfflinePlaceholderName(name: string): boolean {
  return PLACEHOLDER.test(name)
}

/** The title of a recording. A name that a model suggests is never one: it is offered beside the title. */
export function pickDisplayTranscriptName({ fileName, sessionName, localFileName, createdAt }: NameSources): string {
  const name = [fileName, sessionName, localFileName].find((each) => each?.trim() && !isOfflinePlaceholderName(each))
  return name ? shownName(name) : ['Offline Recording Upload', stampOf(createdAt)].filter(Boolean).join(' - ')
}

/** The name of a recording in a list, where meetings that nobody has named are told apart by when they began. */
export function nameInList(row: Transcript): string {
  const startedAt = row.fileName === UNTITLED_MEETING && startOfRow(row)
  if (!startedAt) return pickDisplayTranscriptName(row)
  const { t, locale } = getT(recordingNameWords)
  return t('txNameUntitledMeetingOf', { date: formatDate(startedAt, 'dayAndTime', locale) })
}

/** The names that the application gives by itself are stored in English. */
export function shownName(name: string): string {
  const { t } = getT(recordingNameWords)
  if (name === UNTITLED_MEETING) return t('txNameUntitledMeeting')
  const number = /^Voice Memo (\d+)$/.exec(name)?.[1]
  if (number) return t('txNameVoiceMemo', { number })
  const date = /^Recording - (.*\d.*)$/.exec(name)?.[1]
  return date ? t('txNameRecording', { date }) : name
}

function stampOf(createdAt: unknown): string {
  const date = parseDate(createdAt)
  if (!date) return ''
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [two(date.getDate()), two(date.getMonth() + 1), date.getFullYear()].join('-')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}
