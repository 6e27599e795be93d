import { Button } from '@renderer/components/ui/Button'
import { Dialog, DialogClose, DialogContent, DialogDescription, DialogTitle } from '@renderer/components/ui/Dialog'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { useT } from '@renderer/lib/i18n'
import { CHECKLIST_ITEMS, TOTAL_XP } from '@renderer/lib/onboarding/checklist'
import { Star } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { onboardingWords } from './words'

interface CelebrationOverlayProps {
  isVisible: boolean
  onDismiss(): void
}

export function CelebrationOverlay({ isVisible, onDismiss }: CelebrationOverlayProps) {
  const { t } = useT(onboardingWords)
  return (
    <Dialog open={isVisible} onOpenChange={onDismiss}>
      <DialogContent className="items-center text-center">
        <span className="relative grid place-items-center">
          <ProgressRing progress={100} size={96} strokeWidth={5} />
          <LogoBars size="lg" className="absolute" />
        </span>
        <DialogTitle className="pe-0">{t('celebrationTitle', { level: t('levelMaster') })}</DialogTitle>
        <DialogDescription>{t('celebrationBody')}</DialogDescription>
        <dl className="flex flex-row-reverse gap-8">
          <Figure target={TOTAL_XP} caption={t('celebrationPoints')} />
          <Figure target={CHECKLIST_ITEMS.length} caption={t('celebrationSteps')} />
        </dl>
        <DialogClose asChild>
          <Button variant="main" className="mt-2">
            {t('celebrationClose')}
          </Button>
        </DialogClose>
      </DialogContent>
      {isVisible && createPortal(<SparkleParticles />, document.body)}
    </Dialog>
  )
}

function Figure({ target, caption }: { target: number; caption: string }) {
  return (
    <div className="flex flex-col-reverse">
      <dt className="text-small text-tx2">{caption}</dt>
      <dd className="font-strong text-title">
        <AnimatedCounter target={target} />
      </dd>
    </div>
  )
}

const COUNTER_STEP_MS = 16

/** Counts up from 0, fast at first. */
export function AnimatedCounter({ target, duration = 1500 }: { target: number; duration?: number }) {
  const { number } = useT(onboardingWords)
  const [shown, setShown] = useState(0)
  useEffect(() => {
    setShown(0)
    if (target === 0) return
    const startedAt = performance.now()
    const ticker = setInterval(() => {
      const elapsed = Math.min(1, (performance.now() - startedAt) / duration)
      setShown(Math.round(target * (1 - (1 - elapsed) ** 3)))
      if (elapsed === 1) clearInterval(ticker)
    }, COUNTER_STEP_MS)
    return () => clearInterval(ticker)
  }, [target, duration])
  return <span className="tabular-nums">{number(shown)}</span>
}

interface ProgressRingProps {
  /** 0 to 100. */
  progress: number
  size?: number
  strokeWidth?: number
}

function ProgressRing({ progress, size = 28, strokeWidth = 2.5 }: ProgressRingProps) {
  const radius = (size - strokeWidth) / 2
  const around = 2 * Math.PI * radius
  const circle = { cx: size / 2, cy: size / 2, r: radius, fill: 'none', strokeWidth }
  return (
    <svg aria-hidden width={size} height={size} className="-rotate-90">
      <circle {...circle} className="stroke-muted" />
      <circle
        {...circle}
        strokeLinecap="round"
        strokeDasharray={around}
        strokeDashoffset={around - (progress / 100) * around}
        className="stroke-acc transition-[stroke-dashoffset] duration-500 ease-out"
      />
    </svg>
  )
}

const SPARKLES = 12

function SparkleParticles() {
  const [sparkles] = useState(() =>
    Array.from({ length: SPARKLES }, (_, id) => ({
      id,
      left: `${10 + Math.random() * 80}%`,
      size: 6 + Math.random() * 10,
      animationDuration: `${2 + Math.random() * 2}s`,
      animationDelay: `${Math.random() * 2}s`,
    })),
  )
  return (
    <div aria-hidden className="pointer-events-none fixed inset-0 z-dialog overflow-hidden text-acc2 opacity-30">
      {sparkles.map(({ id, size, ...style }) => (
        <Star
          key={id}
          width={size}
          height={size}
          className="absolute bottom-1/5 animate-celebration fill-current"
          style={style}
        />
      ))}
    </div>
  )
}
