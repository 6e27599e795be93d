import { dayWord, formatDurationSec, parseDate } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { Transcript } from '@renderer/lib/library/entries'
import { useTranscripts } from '@renderer/lib/library/queries'
import { recordingHref } from '@renderer/lib/navigation/open-recording'
import { Link } from 'react-router'
import { recordWords } from './words'

/** The width of the page from which the tiles have a column beside them. */
export const RECORD_HUB_SIDE_FROM = 1600

const RECENT_COUNT = 6

export function RecordHubSide() {
  const { t, locale } = useT(recordWords)
  const recent = hubRecent(useTranscripts().data ?? [], RECENT_COUNT)
  if (recent.length === 0) return null
  return (
    <aside aria-label={t('recordRecent')} className="w-80 shrink-0">
      <h2 className="mb-2 font-strong">{t('recordRecent')}</h2>
      <ul className="-mx-3">
        {recent.map(({ id, fileName, createdAt, duration }) => (
          <li key={id}>
            <Link to={recordingHref(id)} draggable={false} className="block rounded-row px-3 py-2 hover:bg-hover">
              <span title={fileName} className="flex font-label">
                <bdi className="truncate">{fileName.trim() || t('recordUntitled')}</bdi>
              </span>
              <span className="flex justify-between text-small text-tx2 tabular-nums">
                <span className="first-letter:uppercase">{dayWord(createdAt, Date.now(), locale)}</span>
                {duration > 0 && formatDurationSec(duration)}
              </span>
            </Link>
          </li>
        ))}
      </ul>
    </aside>
  )
}

function hubRecent(recordings: readonly Transcript[], count: number): Transcript[] {
  const timeOf = ({ createdAt }: Transcript) => parseDate(createdAt)?.getTime() ?? 0
  return recordings.toSorted((a, b) => timeOf(b) - timeOf(a)).slice(0, count)
}
