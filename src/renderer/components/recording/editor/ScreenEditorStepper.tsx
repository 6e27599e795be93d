/*
 * Draws the editor's steps as an ordered row of buttons and marks the current one. It keeps no
 * state: the parent passes the current step and hears of clicks through a callback. Without that
 * callback the buttons are disabled at full opacity, and the row merely shows progress.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useT } from '@renderer/lib/i18n'
import { ChevronRight } from 'lucide-react'
import { editorControlWords } from './words'

/**
 * The order here is the default order on screen. Without "as const" the step type derived from it
 * would widen to string and no longer fit the keys of LABELS.
 */
export const SCREEN_EDITOR_STEPS = ['preview', 'trim', 'screenshots', 'send'] as const
export type ScreenEditorStep = (typeof SCREEN_EDITOR_STEPS)[number]

const LABELS = {
  preview: 'screenStepPreview',
  trim: 'screenStepTrim',
  screenshots: 'screenStepScreenshots',
  send: 'screenStepSend',
} as const

/**
 * Only adds the word "optional" to the label. The wide element type lets includes() accept any
 * step, not just these two.
 */
const OPTIONAL: readonly ScreenEditorStep[] = ['trim', 'screenshots']

interface ScreenEditorStepperProps {
  currentStep: ScreenEditorStep
  /** A meeting's video is not sent by itself. */
  steps?: readonly ScreenEditorStep[]
  onStepClick?(step: ScreenEditorStep): void
}

export function ScreenEditorStepper({
  currentStep,
  steps = SCREEN_EDITOR_STEPS,
  onStepClick,
}: ScreenEditorStepperProps) {
  const { t } = useT(editorControlWords)
  return (
    <nav aria-label={t('screenSteps')} className="min-w-0">
      <ol className="flex flex-wrap items-center gap-y-1">
        {steps.map((step, index) => (
          <li key={step} className="flex items-center">
            {index > 0 && <ChevronRight aria-hidden className="mx-1 size-3.5 text-tx3 rtl:-scale-x-100" />}
            <Button
              variant="ghost"
              size="sm"
              aria-current={step === currentStep ? 'step' : undefined}
              disabled={!onStepClick}
              onClick={() => onStepClick?.(step)}
              className={cn('text-ui disabled:opacity-100', step === currentStep && 'bg-here text-tx')}
            >
              {t(LABELS[step])}
              {OPTIONAL.includes(step) && (
                <span className="font-text text-note text-tx3">{t('screenStepOptional')}</span>
              )}
            </Button>
          </li>
        ))}
      </ol>
    </nav>
  )
}
