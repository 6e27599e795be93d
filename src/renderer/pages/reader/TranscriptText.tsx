import { formatDurationSec } from '@renderer/lib/dates'
import { useT } from '@renderer/lib/i18n'
import type { TranscriptDetail } from '@shared/cloud/transcripts'
import { SECOND } from '@shared/time/durations'
import { readerWords } from './words'

/** What was said, with the time in the margin and a name wherever the voice changes. */
export function TranscriptText({ detail: { segments, speakers, fullText } }: { detail: TranscriptDetail }) {
  const { t } = useT(readerWords)
  const nameOf = (label: string) =>
    speakers.find((speaker) => speaker.label === label)?.displayName ?? t('readerSpeaker', { label })

  return (
    <article className="flex max-w-195 flex-col gap-4 pt-1">
      {segments.length === 0 && (
        <p dir="auto" className="wrap-anywhere text-read">
          {fullText || t('readerNoWords')}
        </p>
      )}
      {segments.map(({ start, speaker, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: segments have no ids, and are only read here
        <div key={index} className="flex items-baseline">
          <time className="w-16 shrink-0 text-small text-tx3 tabular-nums">{formatDurationSec(start / SECOND)}</time>
          <div className="min-w-0 flex-1">
            {speaker && speaker !== segments[index - 1]?.speaker && (
              <bdi className="font-label text-tx2">{nameOf(speaker)}</bdi>
            )}
            <p dir="auto" className="wrap-anywhere text-read">
              {text}
            </p>
          </div>
        </div>
      ))}
      <p className="mt-6 ps-16 text-small text-tx3">{t('readerComing')}</p>
    </article>
  )
}
