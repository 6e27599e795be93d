import { PageTemplate } from '@renderer/components/page/PageTemplate'
import { Badge } from '@renderer/components/ui/Badge'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { describePendingWords } from '@renderer/lib/transcript/untranscribed-stretch'
import { SAVING_STEPS } from '@renderer/meeting/after-stop/steps'
import type { Seconds } from '@shared/time/durations'
import { AfterStopStrip } from './AfterStopStrip'
import { saveBannerWords } from './save-words'

interface AfterStopSavingLine {
  key: string | number
  /** Formatted, such as "0:12". */
  time: string
  speaker: string | null
  text: string
}

interface AfterStopSavingProps {
  title: string
  engine: 'local' | 'cloud'
  durationSec: Seconds
  stoppedAt: number
  /** The date and the length, formatted. */
  facts: string[]
  lines: AfterStopSavingLine[]
}

/** The recording's page between Stop and its save. It is laid out like the reader, which follows a moment later. */
export function AfterStopSaving({ title, engine, facts, lines }: AfterStopSavingProps) {
  const { t } = useT(saveBannerWords)
  const subtitle = (
    <>
      {joinLine(...facts)}
      <Badge variant="secondary" className="ms-2.5">
        {t(engine === 'local' ? 'afterStopKeptHere' : 'afterStopKeptInCloud')}
      </Badge>
    </>
  )
  return (
    <PageTemplate maxWidth="wider" title={title} subtitle={subtitle}>
      <AfterStopStrip steps={SAVING_STEPS} />
      <section aria-label={t('afterStopTranscriptSoFar')} className="mt-7 flex max-w-195 flex-col gap-4.5">
        <div>
          <h2 className="font-strong text-head">{t('afterStopTranscriptSoFar')}</h2>
          <p className="mt-1 text-small text-tx3">{t('afterStopSpeakersSoon')}</p>
        </div>
        {lines.map(({ key, ...line }) => (
          <Line key={key} {...line} />
        ))}
      </section>
    </PageTemplate>
  )
}

/** Lines out of sight are not laid out, so that hours of talk appear at once. */
function Line({ time, speaker, text }: Omit<AfterStopSavingLine, 'key'>) {
  return (
    <div className="flex items-baseline [contain-intrinsic-size:auto_3rem] [content-visibility:auto]">
      <time className="w-15 shrink-0 text-small text-tx3 tabular-nums">{time}</time>
      <div className="wrap-anywhere min-w-0 flex-1">
        {speaker && <bdi className="font-strong text-tx2">{speaker}</bdi>}
        <p dir="auto" className="text-read">
          {describePendingWords(text, false) ?? text}
        </p>
      </div>
    </div>
  )
}
