/*
 * Shows the progress of a set-up action while it runs, and its outcome afterwards. The state comes
 * from the set-up store, and the `kinds` given by the caller decide which actions this place
 * speaks for, so several places can share the store without showing each other's results. An
 * outcome is worded from its code where there is a message for it, and the raw facts go into a
 * fold-out below.
 */
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Disclosure } from '@renderer/components/ui/Disclosure'
import { ProgressBar } from '@renderer/components/ui/ProgressBar'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { joinLine } from '@renderer/lib/progress/progress-line'
import { formatBytes } from '@renderer/lib/progress/sizes'
import type { GpuSetupProgress, SetupResult } from '@shared/models/gpu'
import { type SetupKind, useSetupStore } from './setup-action'
import { engineWords } from './words'

/**
 * Narrows the message keys to those for outcomes, so that `t` accepts a key built from a result
 * code.
 */
type OutcomeKey = Extract<keyof typeof engineWords.messages, `setup_${string}`>

/** How far an action of `kinds` is, or how it ended. Stands beside the buttons that start them. */
export function SetupOutcome({ kinds }: { kinds: SetupKind[] }) {
  const { t } = useT(engineWords)
  const { running, progress, result } = useSetupStore()
  // A running action comes before any stored result. If the running one is of another kind, the
  // code falls through to the last result, which shows when its kind fits.
  if (running && kinds.includes(running)) {
    return (
      <div role="status" className="flex w-full flex-col gap-2 text-small text-tx2">
        <p className="wrap-anywhere tabular-nums">
          <ProgressText progress={progress} />
        </p>
        <div className="flex items-center gap-3">
          <ProgressBar label={t('localTabSetupRunning')} value={progress?.percent ?? null} className="flex-1" />
          <Button
            size="sm"
            variant="ghost"
            onClick={() => desktop.offline.gpu.cancelAction().catch(logFailure('[OfflineTab] set-up not cancelled:'))}
          >
            {t('localTabSetupStop')}
          </Button>
        </div>
      </div>
    )
  }
  if (!result || !kinds.includes(result.actionKind)) return null
  return <Outcome result={result} />
}

function ProgressText({ progress }: { progress: GpuSetupProgress | null }) {
  const { t } = useT(engineWords)
  // Progress may be null or come without byte counts, as in a phase that only verifies. The zeros
  // then stand for "no amount known".
  const { step, phase, receivedBytes = 0, totalBytes = 0 } = progress ?? {}
  if (!step) return t('localTabSetupRunning')
  const amount = { done: formatBytes(receivedBytes), total: formatBytes(totalBytes) }
  // With 2^20 of 2^22 bytes this gives "Downloading the language model · 1 MB of 4 MB". With a
  // total of 0 the second part is `false`, so no "0 of 0" is written.
  return joinLine(t('localTabSetupStep', { step, phase }), totalBytes > 0 && t('localTabSetupDone', amount))
}

/** The main process speaks English. What it says beyond our own text for the outcome is for whoever reports a problem. */
function Outcome({ result: { ok, code, message, detail } }: { result: SetupResult }) {
  const { t } = useT(engineWords)
  // The cast promises more than is known, as a code may have no message here. The `in` check on
  // the next line has to come before `t`.
  const key = `setup_${code}` as OutcomeKey
  const text = key in engineWords.messages && t(key, { backend: String(detail?.backend) })
  // The list is cast and not checked. An entry without a speed is shown as 0.
  const measured = (detail?.outcomes ?? []) as { backend: string; warmPrefillTokensPerSec?: number }[]
  // The message goes into the details only for a failure that has our own text. Without such text
  // it is already the main line, and would otherwise stand there twice.
  const details = [text && !ok && message, formatSetupDetail(detail)].filter(Boolean).join('\n')
  return (
    <div role="status" data-setup-result={code} className="w-full text-small">
      {measured.map(({ backend, warmPrefillTokensPerSec = 0 }) => (
        <p key={backend}>{t('localTabMeasured', { backend, speed: Math.round(warmPrefillTokensPerSec) })}</p>
      ))}
      <p className={cn('wrap-anywhere text-pretty', ok ? 'text-ok' : 'text-warn')}>
        {text || message || t('localTabNoMessage')}
      </p>
      {details && (
        <Disclosure title={t('localTabDetails')}>
          <pre className="wrap-anywhere select-text whitespace-pre-wrap text-tx3">{details}</pre>
        </Disclosure>
      )}
    </div>
  )
}

/** A line for each entry that says something. */
export function formatSetupDetail(detail: unknown): string {
  // Null and undefined give an empty text, which hides the fold-out; " text " gives "text".
  if (typeof detail !== 'object' || detail === null) return String(detail ?? '').trim()
  // Drops null, undefined and empty lists but keeps 0 and false, which do say something. `{
  // devices: ['A', 'B'], none: null, empty: [], free: { mb: 5 } }` gives "devices: A, B" and
  // "free: {"mb":5}".
  return Object.entries(detail)
    .filter(([, value]) => value !== null && value !== undefined && !(Array.isArray(value) && value.length === 0))
    .map(([key, value]) => `${key}: ${Array.isArray(value) ? value.map(toText).join(', ') : toText(value)}`)
    .join('\n')
}

/**
 * `String` would turn an object into "[object Object]". A null inside a list also takes the JSON
 * way and comes out as "null".
 */
function toText(value: unknown): string {
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
