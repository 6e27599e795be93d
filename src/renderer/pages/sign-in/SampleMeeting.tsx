import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { Sparkles } from 'lucide-react'
import type { ReactNode } from 'react'
import { signInWords } from './words'

const FIRST = 'text-voice-4'
const SECOND = 'text-voice-1'
const THIRD = 'text-voice-3'
const silence = (bars: number) => ({ colour: 'text-line2', heights: Array<number>(bars).fill(4) })

const BARS = [
  { colour: FIRST, heights: [25, 47, 52, 78, 75, 74, 89, 69, 60, 56, 24] },
  silence(2),
  {
    colour: SECOND,
    heights: [10, 36, 41, 29, 68, 75, 36, 88, 84, 56, 100, 78, 50, 99, 86, 46, 74, 71, 35, 44, 30, 11],
  },
  silence(2),
  { colour: THIRD, heights: [24, 52, 52, 68, 89, 79, 71, 83, 47, 22] },
  silence(14),
]
  .flatMap(({ colour, heights }) => heights.map((height) => ({ colour, height })))
  .map((bar, index) => ({ ...bar, x: index * 8 }))

/** The product showing itself beside the form: voices, their words, what came of them. */
export function SampleMeeting() {
  const { t } = useT(signInWords)
  return (
    <div
      aria-hidden
      className="surface-3 me-3 mb-3 @3xl/page:flex hidden select-none overflow-hidden rounded-window @6xl/page:px-14 px-8 inset-ring inset-ring-edge-3"
    >
      <div className="m-auto grid w-full max-w-180 @6xl/page:grid-cols-[46px_minmax(0,1fr)] grid-cols-[34px_minmax(0,1fr)] @6xl/page:gap-x-4.5 gap-x-3.5 gap-y-4">
        <svg
          aria-hidden="true"
          viewBox="0 0 484 112"
          className="col-start-2 @6xl/page:mb-7 mb-4 w-full rtl:-scale-x-100"
        >
          {BARS.map(({ colour, height, x }) => (
            <rect
              key={x}
              x={x}
              y={56 - height / 2}
              width={4}
              height={height}
              rx={2}
              className={cn('fill-current', colour)}
            />
          ))}
        </svg>
        <Turn at="0:04" colour={FIRST} name={t('sampleFirstName')}>
          {t('sampleFirstWords')}
        </Turn>
        <Turn at="0:09" colour={SECOND} name={t('sampleSecondName')}>
          {t('sampleSecondWords')}
        </Turn>
        <Turn at="0:17" colour={THIRD} name={t('sampleThirdName')}>
          {t('sampleThirdWords')} <span className="text-tx3">{t('sampleThirdTail')}</span>
        </Turn>
        <div className="col-start-2 @6xl/page:mt-7 mt-4 flex min-h-12 items-center gap-3 rounded-row bg-aibg px-3.5 py-2.5">
          <Sparkles className="shrink-0 text-ai" />
          <bdi>{t('sampleSummary')}</bdi>
        </div>
      </div>
    </div>
  )
}

function Turn({ at, colour, name, children }: { at: string; colour: string; name: string; children: ReactNode }) {
  return (
    <>
      <span className="text-end text-small text-tx3 tabular-nums leading-5">{at}</span>
      <div>
        <div className={cn('font-strong', colour)}>{name}</div>
        <p className="text-pretty @6xl/page:text-[18px] text-read @6xl/page:leading-7 leading-6">
          <bdi>{children}</bdi>
        </p>
      </div>
    </>
  )
}
