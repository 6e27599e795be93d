import { Button } from '@renderer/components/ui/Button'
import { Card } from '@renderer/components/ui/Card'
import { takeLostFocus } from '@renderer/components/ui/take-lost-focus'
import { commonWords, useT } from '@renderer/lib/i18n'
import type { HelperProblem } from '@renderer/meeting/ai/helper-run'
import { fetchWhyExtraction } from '@renderer/meeting/ai/helpers'
import { readRunOptions, readTranscriptRequest } from '@renderer/meeting/ai/meeting-context'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { type WhyExtractionResponse, whyItemCount } from '@shared/live-ai/why-extraction'
import { useQuery } from '@tanstack/react-query'
import { Sparkles } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { HelperProblemText } from '../HelperProblemText'
import { assistWords } from '../words'

interface Search {
  found?: WhyExtractionResponse
  problem?: HelperProblem
}

/** Asks only when the person does. */
export function WhyExtractionCard() {
  const { t } = useT(assistWords)
  const { t: common } = useT(commonWords)
  const sessionId = useMeetingStore((meeting) => meeting.meetingSessionId)
  const search = useQuery({
    queryKey: ['meeting-ai', sessionId, 'why'],
    queryFn: ({ signal }) => find(signal),
    enabled: false,
  })
  const { found, problem } = (!search.isFetching && search.data) || {}
  const title = useRef<HTMLHeadingElement>(null)

  // The button goes with the answer, and would take the focus with it.
  useEffect(() => {
    if (found && search.isFetchedAfterMount) takeLostFocus(title.current)
  }, [found, search.isFetchedAfterMount])

  return (
    <Card aria-label={t('meetingWhyTitle')} className="flex items-start gap-4">
      <div className="min-w-0 flex-1">
        <h2 ref={title} tabIndex={-1} className="outline-none flex items-center gap-2 font-strong text-head">
          <Sparkles className="text-ai" />
          {t('meetingWhyTitle')}
        </h2>
        <div aria-live="polite" className="mt-1 text-tx2">
          {problem && <HelperProblemText problem={problem} />}
          {found ? <Findings found={found} /> : !problem && t('meetingWhyIntro')}
        </div>
      </div>
      {!found && (
        <Button loading={search.isFetching} onClick={() => void search.refetch()}>
          {problem ? common('tryAgain') : t('meetingWhyFind')}
        </Button>
      )}
    </Card>
  )
}

async function find(signal: AbortSignal): Promise<Search> {
  let problem: HelperProblem | undefined
  const found = await fetchWhyExtraction(readTranscriptRequest(), {
    ...readRunOptions(),
    signal,
    onFailure(failure) {
      problem = failure.problem
    },
  })
  return problem ? { problem } : { found }
}

function Findings({ found }: { found: WhyExtractionResponse }) {
  const { t } = useT(assistWords)
  if (whyItemCount(found) === 0) return t('meetingWhyNone')
  const decisions = found.decisions.map(({ what, why, who, alternatives }) => ({
    title: what,
    text: why,
    details: [
      who && t('meetingWhyWho', { text: who }),
      alternatives && t('meetingWhyAlternatives', { text: alternatives }),
    ],
  }))
  const disagreements = found.disagreements.map(({ topic, positions, resolution }) => ({
    title: topic,
    text: positions,
    details: [resolution && t('meetingWhyResolution', { text: resolution })],
  }))
  return (
    <>
      <FindingList heading={t('meetingWhyDecisions')} findings={decisions} />
      <FindingList heading={t('meetingWhyDisagreements')} findings={disagreements} />
    </>
  )
}

interface Finding {
  title: string
  text: string
  details: (string | null)[]
}

function FindingList({ heading, findings }: { heading: string; findings: Finding[] }) {
  if (findings.length === 0) return null
  return (
    <section className="mt-4">
      <h3 className="font-label text-small text-tx3">{heading}</h3>
      <ul className="mt-1.5 flex flex-col gap-3">
        {findings.map(({ title, text, details }) => (
          <li key={`${title}\n${text}`} dir="auto" className="wrap-anywhere">
            <p className="font-label text-tx">{title}</p>
            <p>{text}</p>
            <p className="text-small text-tx3">{details.filter(Boolean).join(' · ')}</p>
          </li>
        ))}
      </ul>
    </section>
  )
}
