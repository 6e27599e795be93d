/*
 * Draws the critique of a meeting as a card: a row of score tiles, a headline and a list of
 * feedback. The card rounds each score once and hands it to a tile, which derives the band, the
 * colour, the number shown and the length of the bar from that same value. The order of the tiles
 * comes from CRITIQUE_SCORES, and their texts from a table by name.
 */
import { Card } from '@renderer/components/ui/Card'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { useT } from '@renderer/lib/i18n'
import { CRITIQUE_SCORES, type CritiqueScore, type MeetingCritique } from '@shared/live-ai/critique'
import { Sparkles } from 'lucide-react'
import type { CSSProperties } from 'react'
import { assistWords } from '../words'

/**
 * Each score has its label first and its hint second, the order in which ScoreTile takes them
 * apart. A new name in CRITIQUE_SCORES needs an entry here.
 */
const SCORE_WORDS = {
  clarity: ['meetingCritiqueClarity', 'meetingCritiqueClarityHint'],
  ownership: ['meetingCritiqueOwnership', 'meetingCritiqueOwnershipHint'],
  focus: ['meetingCritiqueFocus', 'meetingCritiqueFocusHint'],
  balance: ['meetingCritiqueBalance', 'meetingCritiqueBalanceHint'],
} as const

/** Five steps from green to red, out of the look's three state colours. */
const BAND_COLOURS = {
  best: 'var(--qv-ok)',
  good: 'color-mix(in oklch, var(--qv-ok) 65%, var(--qv-warn))',
  middling: 'var(--qv-warn)',
  weak: 'color-mix(in oklch, var(--qv-warn), var(--qv-bad))',
  poor: 'var(--qv-bad)',
}

/**
 * Tested from the top down, so each limit belongs to the better band: 90 is best, 89 good, 50
 * middling, 49 weak and 29 poor. Scores arrive rounded, so 89.6 counts as 90 and is best.
 */
function bandOf(score: number): keyof typeof BAND_COLOURS {
  if (score >= 90) return 'best'
  if (score >= 70) return 'good'
  if (score >= 50) return 'middling'
  return score >= 30 ? 'weak' : 'poor'
}

/**
 * Repeated feedback lines are dropped through a Set, which keeps their first order. The line
 * itself is the React key, so a repeat would otherwise give two items the same key.
 */
export function MeetingCritiqueCard({ critique }: { critique: MeetingCritique }) {
  const { t } = useT(assistWords)
  return (
    <Card aria-label={t('meetingCritiqueTitle')} className="@container flex flex-col gap-4">
      <h2 className="flex items-center gap-2 font-strong text-head">
        <Sparkles className="text-ai" />
        {t('meetingCritiqueTitle')}
      </h2>
      <div className="grid @lg:grid-cols-4 grid-cols-2 gap-3">
        {CRITIQUE_SCORES.map((name) => (
          <ScoreTile key={name} name={name} score={Math.round(critique.scores[name])} />
        ))}
      </div>
      <div dir="auto" className="wrap-anywhere">
        <p className="font-label">{critique.headline}</p>
        <ul className="mt-2 flex list-disc flex-col gap-1 ps-5 text-tx2 marker:text-tx3">
          {[...new Set(critique.feedback)].map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </div>
    </Card>
  )
}

/**
 * Expects a score from 0 to 100, as it is used directly as the width of the bar in percent: 72
 * fills 72% of the track.
 */
function ScoreTile({ name, score }: { name: CritiqueScore; score: number }) {
  const { t, number } = useT(assistWords)
  const [label, hint] = SCORE_WORDS[name]
  // The band sets the --band variable, from which the background, number and bar all take their
  // colour, and is also put on the element as data-band.
  const band = bandOf(score)
  return (
    <Tooltip>
      <TooltipTrigger
        data-band={band}
        style={{ '--band': BAND_COLOURS[band] } as CSSProperties}
        className="flex cursor-default flex-col gap-2 rounded-row bg-(--band)/8 p-3 text-start"
      >
        <bdi dir="ltr" className="self-start text-small text-tx3 tabular-nums">
          <span className="me-0.5 font-strong text-(--band) text-lead">{number(score)}</span>
          {t('meetingCritiqueOutOf')}
        </bdi>
        <span className="h-1 overflow-hidden rounded-round bg-fill2">
          <span className="block h-full rounded-round bg-(--band)" style={{ width: `${score}%` }} />
        </span>
        <span className="text-small text-tx2">{t(label)}</span>
      </TooltipTrigger>
      <TooltipContent>{t(hint)}</TooltipContent>
    </Tooltip>
  )
}
