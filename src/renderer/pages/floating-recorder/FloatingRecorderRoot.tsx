import { LiveLevelMeter } from '@renderer/components/meeting/live/header/LiveLevelMeter'
import { LiveTimer } from '@renderer/components/meeting/live/header/LiveTimer'
import { LiveCaptionsButton } from '@renderer/components/meeting/live/LiveCaptionsButton'
import { liveWords } from '@renderer/components/meeting/live/words'
import { Button, type ButtonProps } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { useRecentPress } from '@renderer/components/ui/use-recent-press'
import { applyLook, isLook } from '@renderer/lib/appearance'
import { scaleLevelForDisplay } from '@renderer/lib/audio/level-scale'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useNow } from '@renderer/lib/use-now'
import { usePushedValue, useSubscription } from '@renderer/lib/use-subscription'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import {
  FLOATING_RECORDER_HEIGHT,
  FLOATING_RECORDER_WIDTH,
  type FloatingRecorderCommand,
  type FloatingRecorderMode,
  type FloatingRecorderSnapshot,
  snapshotSecondsAt,
} from '@shared/recordings/floating-recorder'
import { PALETTE } from '@shared/speakers/colours'
import { SECOND } from '@shared/time/durations'
import { Bookmark, Camera, Maximize2, Mic, MicOff, Sparkles, Volume2, X } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { floatingRecorderWords } from './words'

/** The whole page of the floating window: a pill, and the card that it grows to under the mouse. */
export default function FloatingRecorderRoot() {
  const { onSnapshot, getSnapshot } = desktop.flowOverlays
  const snapshot = usePushedValue(onSnapshot, getSnapshot, '[FloatingRecorder] snapshot read failed:')
  const [mode, setMode] = useState(modeOfWindow)
  useSubscription(desktop.flowOverlays.onRecorderMode, setMode)
  // The mouse may have been there before the page could listen.
  useWindowEvent('resize', () => setMode(modeOfWindow()))
  const look = snapshot?.look
  useLayoutEffect(() => {
    if (isLook(look)) applyLook(look)
  }, [look])

  return (
    <main data-window-drag className="fixed inset-0 select-none overflow-hidden bg-pop text-tx">
      {snapshot && (mode === 'compact' ? <FloatingPill {...snapshot} /> : <FloatingRecorder {...snapshot} />)}
    </main>
  )
}

function modeOfWindow(): FloatingRecorderMode {
  return window.innerHeight < FLOATING_RECORDER_HEIGHT.smallest ? 'compact' : 'expanded'
}

function run(command: FloatingRecorderCommand): void {
  desktop.flowOverlays.sendCommand(command).catch(logFailure(`[FloatingRecorder] "${command}" failed:`))
}

function FloatingPill(snapshot: FloatingRecorderSnapshot) {
  return (
    <div className="flex h-full items-center gap-2.5 ps-4 pe-2.5">
      <RecordingBars {...snapshot} />
      <Timer {...snapshot} className="text-head" />
      <span title={snapshot.speakingLine} className="min-w-0 flex-1 truncate text-small text-tx2">
        {snapshot.speakingLine}
      </span>
      <StopButton />
    </div>
  )
}

/** The window takes the height of the card. */
function FloatingRecorder(snapshot: FloatingRecorderSnapshot) {
  const { t } = useT(floatingRecorderWords)
  const { title, speakingLine, lines, collections, askDisabledReason, screen } = snapshot
  const card = useRef<HTMLDivElement>(null)
  const [isMarked, showMarked] = useRecentPress()
  const mark = () => {
    run('mark')
    showMarked()
  }
  useLayoutEffect(() => {
    const element = card.current
    if (!element) return
    const sizes = new ResizeObserver(() => desktop.flowOverlays.setHeight(element.offsetHeight))
    sizes.observe(element)
    return () => sizes.disconnect()
  }, [])

  return (
    <div ref={card} className="flex flex-col gap-2.5 p-4.5" style={{ width: FLOATING_RECORDER_WIDTH }}>
      <div className="flex items-center gap-2.5">
        <RecordingBars {...snapshot} />
        <h1 dir="auto" className="min-w-0 flex-1 truncate font-label">
          {title}
        </h1>
        <Timer {...snapshot} className="text-lead" />
      </div>
      <div className="flex items-center gap-3.5">
        <Meters {...snapshot} />
        <span className="ms-auto -me-1.5 flex">
          <LiveCaptionsButton look="icon" />
          <IconButton label={t('floatingRecorderOpen')} onClick={() => run('open')}>
            <Maximize2 />
          </IconButton>
          <IconButton label={t('floatingRecorderDismiss')} onClick={() => desktop.flowOverlays.dismiss()}>
            <X />
          </IconButton>
        </span>
      </div>
      {(collections.length > 0 || speakingLine) && (
        <div className="flex gap-3 overflow-hidden text-small text-tx2">
          {collections.map((collection) => (
            <span key={collection.id} className="flex min-w-0 items-center gap-1.5">
              <span className={cn('size-2 shrink-0 rounded-[2.5px]', SWATCH_CLASS[collectionSwatch(collection)])} />
              <bdi className="truncate">{collection.name}</bdi>
            </span>
          ))}
          <span className={cn('min-w-0 truncate', collections.length > 0 && 'ms-auto')}>{speakingLine}</span>
        </div>
      )}
      {lines.map(({ speaker, voice, text }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: each of the two keeps its place
        <div key={index} className="flex gap-2 text-ui">
          {speaker && (
            <span className="flex max-w-24 shrink-0 font-strong" style={{ color: PALETTE[voice] }}>
              <bdi className="truncate">{speaker}</bdi>
            </span>
          )}
          {/* The latest words of a long line, which are its last. */}
          <span className="flex max-h-[2lh] min-w-0 flex-1 flex-col justify-end overflow-hidden">
            <span dir="auto" className="wrap-anywhere">
              {text}
            </span>
          </span>
        </div>
      ))}
      <div className="flex flex-wrap items-center gap-0.5">
        <StopButton />
        <CommandButton title={screen ? undefined : t('floatingRecorderMarkHint')} onClick={mark}>
          {screen ? <Camera /> : <Bookmark className={cn(isMarked && 'fill-current')} />}
          {t(screen ? 'floatingRecorderScreenshot' : 'floatingRecorderMark')}
        </CommandButton>
        <CommandButton
          title={askDisabledReason ?? t('floatingRecorderAskHint')}
          aria-disabled={askDisabledReason !== null}
          className="aria-disabled:opacity-50"
          onClick={() => askDisabledReason === null && run('ask')}
        >
          <Sparkles />
          {t('floatingRecorderAsk')}
        </CommandButton>
      </div>
    </div>
  )
}

function Timer({ className, ...snapshot }: FloatingRecorderSnapshot & { className: string }) {
  const now = useNow(SECOND)
  const seconds = snapshotSecondsAt(snapshot, now)
  return <LiveTimer seconds={seconds} paused={snapshot.paused} className={className} />
}

function Meters({ micLevel, systemLevel, micOff }: FloatingRecorderSnapshot) {
  const { t } = useT(liveWords)
  const words = useT(floatingRecorderWords)
  return (
    <>
      {micOff && <MicOff role="img" aria-label={words.t('floatingRecorderMicOff')} className="text-tx3" />}
      {micLevel !== null && !micOff && <LiveLevelMeter level={micLevel} label={t('liveMicLevel')} icon={Mic} />}
      {systemLevel !== null && <LiveLevelMeter level={systemLevel} label={t('liveSystemLevel')} icon={Volume2} />}
    </>
  )
}

const LOGO_BARS = [5, 11, 16, 10, 6]

/** The bars of the logo, which swing with the loudest sound. */
function RecordingBars({ micLevel, systemLevel, paused }: FloatingRecorderSnapshot) {
  const lit = scaleLevelForDisplay(Math.max(micLevel ?? 0, systemLevel ?? 0))
  return (
    <span aria-hidden className={cn('flex h-4 shrink-0 items-center gap-0.5', paused ? 'text-tx3' : 'text-acc')}>
      {LOGO_BARS.map((base, index) => {
        const swing = 0.45 + 0.55 * Math.min(1, lit * (0.7 + ((index * 37) % 5) * 0.12))
        const height = paused ? base : Math.max(3, Math.round(base * swing))
        return (
          <span
            key={base}
            // A few steps look the same at this size, and cost a tenth of a smooth animation.
            className="w-[2.5px] rounded-round bg-current transition-[height] duration-200 [transition-timing-function:steps(2)]"
            style={{ height }}
          />
        )
      })}
    </span>
  )
}

function StopButton() {
  const { t } = useT(floatingRecorderWords)
  return (
    <Button size="sm" variant="stop" onClick={() => run('stop')}>
      {t('floatingRecorderStop')}
    </Button>
  )
}

function CommandButton({ className, ...props }: ButtonProps) {
  return <Button size="sm" variant="ghost" className={cn('px-2', className)} {...props} />
}

/** The window has no room for a tooltip of the kit. */
function IconButton({ label, ...props }: ButtonProps & { label: string }) {
  return <Button size="icon-sm" variant="ghost" aria-label={label} title={label} {...props} />
}
