/*
 * Shows the talk figures of a recording as a list of values and a bar for each speaker, and offers
 * the same content as text to copy. The figures come in ready, and only names and colours are
 * looked up in the voices. Screen and copied text are built from the same `rows` and `shares`, so
 * they cannot drift apart.
 */
import { CopyButton } from '@renderer/components/markdown/CopyButton'
import { getT, useT } from '@renderer/lib/i18n'
import type { Seconds } from '@shared/time/durations'
import type { TalkFigures } from './talk-figures'
import type { SpeakerVoices } from './use-speaker-voices'
import { speakerFigureWords } from './words'

/** How much each person spoke, and how the conversation went back and forth. */
export function DiarizationMetrics({ figures, voices }: { figures: TalkFigures; voices: SpeakerVoices }) {
  const { t } = useT(speakerFigureWords)
  const { averageSegment, changesPerMinute, confidence, speakers } = figures
  // Without a confidence the whole row is left out, here and in the copied text. A confidence of
  // 0.873 reads "87.3 %".
  const rows = [
    { label: t('txDiarSpeakers'), value: `${speakers.length}` },
    { label: t('txDiarAvgSegment'), value: formatDuration(averageSegment) },
    ...(confidence === null ? [] : [{ label: t('txDiarConfidence'), value: `${percentOf(confidence)} %` }]),
    { label: t('txDiarChangesPerMin'), value: withOneDecimal(changesPerMinute) },
  ]
  // A label without a voice is shown as it is and its bar has no colour.
  const shares = speakers.map(({ label, ratio, count }) => ({
    label: voices.get(label)?.name ?? label,
    colour: voices.get(label)?.colour,
    ratio,
    value: t('txDiarShare', { percent: percentOf(ratio), count }),
  }))
  // The line with an empty value serves as the heading of the shares.
  const copied = [
    t('txDiarTitle'),
    ...rows.map((row) => t('txDiarCopyLine', row)),
    '',
    t('txDiarCopyLine', { label: t('txDiarDistribution'), value: '' }),
    ...shares.map(({ label, value }) => `- ${t('txDiarCopyLine', { label, value })}`),
  ]

  return (
    <section aria-label={t('txDiarTitle')} className="flex flex-col gap-3">
      <div className="flex items-start gap-2">
        <dl className="grid grid-cols-[auto_auto] gap-x-4 gap-y-1">
          {rows.map(({ label, value }) => (
            <div key={label} className="contents">
              <dt>{label}</dt>
              <dd className="text-tx tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
        <CopyButton content={copied.join('\n')} />
      </div>
      <ul aria-label={t('txDiarDistribution')} className="flex max-w-120 flex-col gap-2">
        {shares.map(({ label, colour, ratio, value }) => (
          <li key={label} className="flex flex-col gap-1">
            <span className="flex justify-between gap-4">
              <bdi className="text-tx">{label}</bdi>
              <span className="tabular-nums">{value}</span>
            </span>
            <span className="h-1.5 min-w-1.5 rounded-round" style={{ width: `${ratio * 100}%`, background: colour }} />
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Picks the units by length: 75 gives 1 min 15 s. 3725 gives 62 whole minutes and so 1 h 2 min,
 * where the remaining 5 seconds are dropped.
 */
export function formatDuration(length: Seconds | null | undefined): string {
  const { t } = getT(speakerFigureWords)
  // Null, undefined, zero, NaN and negative lengths all read as 0.0 seconds.
  if (!length || length < 0) return t('txDiarSeconds', { value: withOneDecimal(0) })
  if (length < 60) return t('txDiarSeconds', { value: withOneDecimal(length) })
  const minutes = Math.floor(length / 60)
  if (minutes < 60) return t('txDiarMinutesSeconds', { minutes, seconds: Math.floor(length % 60) })
  return t('txDiarHoursMinutes', { hours: Math.floor(minutes / 60), minutes: minutes % 60 })
}

function percentOf(ratio: number): string {
  return withOneDecimal(ratio * 100)
}

/**
 * Keeps one decimal even for whole numbers, with the decimal sign of the language in which the
 * words are shown.
 */
function withOneDecimal(number: number): string {
  const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1 }
  return number.toLocaleString(getT(speakerFigureWords).locale, digits)
}
