import { cn } from '@renderer/components/ui/cn'
import { Spinner } from '@renderer/components/ui/Spinner'
import { useT } from '@renderer/lib/i18n'
import type { AfterStopEstimate, AfterStopStep } from '@renderer/meeting/after-stop/steps'
import type { AfterStopEngine } from '@renderer/meeting/after-stop/store'
import { afterStopWords } from '@renderer/meeting/after-stop/words'
import { Check, Minus, X } from 'lucide-react'
import type { ReactNode } from 'react'

const STEP_LABELS = {
  audio: 'afterStopAudio',
  transcript: 'afterStopTranscript',
  speakers: 'afterStopSpeakers',
  summary: 'afterStopSummary',
  chapters: 'afterStopChapters',
  'cloud-check': 'afterStopCloudCheck',
} as const

const STATE_LABELS = {
  done: 'afterStopDone',
  working: 'afterStopWorking',
  next: 'afterStopNext',
  failed: 'afterStopFailed',
  skipped: 'afterStopSkipped',
} as const

/** How far a stopped recording has come. `options` is the menu at its end. */
export function AfterStopStrip({ steps, options }: { steps: AfterStopStep[]; options?: ReactNode }) {
  const { t } = useT(afterStopWords)
  return (
    <section
      aria-label={t('afterStopProgress')}
      className="flex min-h-12 flex-wrap items-center gap-x-4 gap-y-2 rounded-row bg-muted py-2.5 ps-3.5 pe-2.5"
    >
      <ol className="flex min-w-0 flex-1 basis-80 flex-wrap gap-x-6 gap-y-2">
        {steps.map((step) => (
          <Step key={step.id} {...step} />
        ))}
      </ol>
      {options}
    </section>
  )
}

/** A screen reader hears a step's new state, but not its countdown. */
function Step({ id, state, estimate, note }: AfterStopStep) {
  const { t } = useT(afterStopWords)
  const isIconEnough = state === 'done' || state === 'working'
  return (
    <li className="flex items-center gap-2 whitespace-nowrap">
      <StepIcon state={state} />
      <span aria-live="polite" aria-atomic className={state === 'working' ? 'font-label' : 'text-tx2'}>
        {t(id === 'audio' && state === 'done' ? 'afterStopAudioSaved' : STEP_LABELS[id])}{' '}
        <span className={isIconEnough ? 'sr-only' : 'ms-1 text-small text-tx3'}>
          {t(note ? 'afterStopTooShort' : STATE_LABELS[state])}
        </span>
      </span>
      <EstimateText estimate={estimate} />
    </li>
  )
}

function EstimateText({ estimate }: { estimate?: AfterStopEstimate | null }) {
  const { t } = useT(afterStopWords)
  if (!estimate) return null
  return (
    <span className="text-small text-tx3 tabular-nums">
      {estimate.kind === 'seconds' ? t('afterStopFewSeconds') : t('afterStopAboutMinutes', { count: estimate.minutes })}
    </span>
  )
}

const CIRCLES = {
  done: { icon: Check, classes: 'bg-acc text-onacc' },
  failed: { icon: X, classes: 'bg-badbg text-bad' },
  skipped: { icon: Minus, classes: 'border border-tx3 text-tx3' },
  next: { icon: null, classes: 'border border-tx3 border-dashed' },
}

function StepIcon({ state }: Pick<AfterStopStep, 'state'>) {
  if (state === 'working') return <Spinner className="size-4.5 shrink-0 motion-reduce:animate-none" />
  const { icon: Icon, classes } = CIRCLES[state]
  return (
    <span aria-hidden className={cn('grid size-4.5 shrink-0 place-items-center rounded-round', classes)}>
      {Icon && <Icon className="size-3 stroke-[2.5]" />}
    </span>
  )
}

export function AfterStopSavedTick({ engine }: { engine: AfterStopEngine }) {
  const { t } = useT(afterStopWords)
  return (
    <span className="inline-flex items-baseline gap-1 whitespace-nowrap">
      <Check aria-hidden className="size-4 self-center text-ok" />
      {t(engine === 'local' ? 'afterStopSavedLocal' : 'afterStopSavedCloud')}
    </span>
  )
}
