import { TENTATIVE_TEXT_CLASS } from '@renderer/components/meeting/live/feed/tentative'
import { Button, type ButtonProps } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { applyLook } from '@renderer/lib/appearance'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useCaptionSettings } from '@renderer/lib/live/caption-settings'
import { usePushedValue, useSubscription } from '@renderer/lib/use-subscription'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { formatSpeakerLabel } from '@renderer/meeting/state/format'
import type { CaptionSettings, CaptionSpeaker, LiveCaptionFrame } from '@shared/captions/frame'
import { type CaptionRow, captionAdvance, visibleCaptionRows } from '@shared/captions/layout'
import {
  CAPTION_FONT_PX_STEP,
  CAPTION_LINE_HEIGHT,
  CAPTION_OPACITY_MAX,
  CAPTION_OPACITY_MIN,
  CAPTION_PADDING_Y,
  captionHeightFor,
  captionLinesFor,
} from '@shared/captions/settings'
import type { Size } from '@shared/geometry'
import { AArrowDown, AArrowUp, Moon, MoveDiagonal2, Sun, TextQuote, UserRoundPlus, WholeWord, X } from 'lucide-react'
import {
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { captionShowsSpeakers, captionSpeakerColour } from './speakers'
import {
  CAPTION_WEIGHT,
  LARGEST_NAME_SHARE,
  NAME_GAP,
  NAME_SIZE,
  NAME_WEIGHT,
  useCaptionRows,
} from './use-caption-rows'
import { liveCaptionsWords } from './words'

const PADDING_X = 20
/** The speaker's bar and the space after it. */
const GUTTER = 20
const SLIDE_MS = 160
const prefersStillness = window.matchMedia('(prefers-reduced-motion: reduce)')

/** The whole page of the captions window. */
export default function LiveCaptionsRoot() {
  const { onFrame, getFrame } = desktop.liveCaptions
  const frame = usePushedValue(onFrame, getFrame, '[LiveCaptions] frame read failed:')
  const { settings, change, resize } = useCaptionLook()
  const [isHovered, setHovered] = useState(false)
  const canRememberVoices = useCanRememberVoices()
  useSubscription(desktop.liveCaptions.onHover, setHovered)

  return (
    // What is said has its own direction. The window grows to the right in every language.
    <main
      dir="ltr"
      data-window-drag
      className="fixed inset-0 select-none bg-pop text-tx"
      // The mouse may have been there before the page could listen.
      onPointerMove={() => setHovered(true)}
    >
      {settings && <Captions frame={frame} settings={settings} />}
      {settings && isHovered && (
        <Controls settings={settings} canRememberVoices={canRememberVoices} onChange={change} onResize={resize} />
      )}
    </main>
  )
}

/** Dresses the page as the settings say, and keeps the number of lines when the size of the text changes. */
function useCaptionLook() {
  const { settings, change } = useCaptionSettings()
  /** How many lines the person wants. The window is resized later than the text, and has less room for large text. */
  const lines = useRef<number>(null)
  const shownFontPx = useRef<number>(null)

  useLayoutEffect(() => {
    if (!settings) return
    applyLook(settings.theme === 'light' ? 'paper' : 'graphite')
    const before = shownFontPx.current
    shownFontPx.current = settings.fontPx
    if (before === null || before === settings.fontPx) return
    lines.current ??= captionLinesFor(window.innerHeight, before)
    const height = captionHeightFor(lines.current, settings.fontPx)
    desktop.liveCaptions.resize({ width: window.innerWidth, height, fromEdge: true })
  }, [settings])

  function resize(size: Size): void {
    lines.current = null
    desktop.liveCaptions.resize(size)
  }
  return { settings, change, resize }
}

function Captions({ frame, settings }: { frame: LiveCaptionFrame | null; settings: CaptionSettings }) {
  const { t } = useT(liveCaptionsWords)
  const { width, height } = useWindowSize()
  const { fontPx, theme } = settings
  const hasSpeakers = useShowsSpeakers(frame)
  const nameOf = useSpeakerNames()
  const room = width - 2 * PADDING_X - (hasSpeakers ? GUTTER : 0)
  const rows = useCaptionRows({ frame, width: room, settings, hasSpeakers, nameOf })
  const lines = captionLinesFor(height, fontPx)
  const shown = visibleCaptionRows(rows, lines, 1)
  const list = useSlidingRows(shown, fontPx * CAPTION_LINE_HEIGHT)

  return (
    <div
      className="flex h-full flex-col justify-end overflow-hidden"
      style={{ padding: `${CAPTION_PADDING_Y}px ${PADDING_X}px`, fontSize: fontPx, lineHeight: CAPTION_LINE_HEIGHT }}
    >
      {/* Above the first line, which may fill the window. */}
      {frame?.paused && <p className="absolute top-0.5 text-small/4 text-tx2">{t('liveCaptionsPaused')}</p>}
      {rows.length === 0 && !frame?.paused && (
        <p dir="auto" className="my-auto text-center text-lead text-tx2">
          {t('liveCaptionsIdle')}
        </p>
      )}
      {/* A row that slides out is above the lines that the window shows. */}
      <div
        className="flex flex-col justify-end overflow-hidden"
        style={{ maxHeight: `${lines * CAPTION_LINE_HEIGHT}em` }}
      >
        <div ref={list}>
          {shown.map((row) => (
            <Row
              key={row.key}
              row={row}
              isRtl={isRtl(rows, row.blockId)}
              hasSpeakers={hasSpeakers}
              speaker={row.speaker && { name: nameOf(row.speaker), colour: captionSpeakerColour(row.speaker, theme) }}
            />
          ))}
        </div>
      </div>
    </div>
  )
}

/** Once shown, they stay: without their bar, all that is being read would be wrapped again. */
function useShowsSpeakers(frame: LiveCaptionFrame | null): boolean {
  const [isShown, setShown] = useState(false)
  const next = captionShowsSpeakers(frame) || (isShown && !!frame && frame.lines.length > 0)
  if (next !== isShown) setShown(next)
  return next
}

/** How speakers are called in the language of the interface. It is asked for every line of every frame. */
function useSpeakerNames(): (speaker: CaptionSpeaker) => string {
  const { t, locale } = useT(liveCaptionsWords)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `t` is another function at each render
  return useMemo(() => {
    const labels = new Map<string, string>()
    return ({ name, you, label }: CaptionSpeaker) => {
      if (name) return name
      const known = labels.get(`${you}${label}`) ?? (you ? t('liveCaptionsYou') : formatSpeakerLabel(label))
      labels.set(`${you}${label}`, known)
      return known
    }
  }, [locale])
}

interface RowProps {
  row: CaptionRow
  isRtl: boolean
  hasSpeakers: boolean
  speaker: { name: string; colour: string } | undefined
}

function Row({ row, isRtl, hasSpeakers, speaker }: RowProps) {
  return (
    <p dir={isRtl ? 'rtl' : 'ltr'} className="relative flex" style={{ paddingInlineStart: hasSpeakers ? GUTTER : 0 }}>
      {hasSpeakers && speaker && (
        <span className="absolute inset-y-[0.15em] start-0 w-1 rounded-round" style={{ background: speaker.colour }} />
      )}
      {row.named && speaker && (
        <span
          className="flex min-w-0 shrink self-baseline"
          style={{
            color: speaker.colour,
            fontSize: `${NAME_SIZE}em`,
            fontWeight: NAME_WEIGHT,
            maxWidth: `${LARGEST_NAME_SHARE * 100}%`,
            marginInlineEnd: `${NAME_GAP}em`,
          }}
        >
          <bdi className="truncate">{speaker.name}</bdi>
        </span>
      )}
      {/* Only a word that is wider than the window is broken. */}
      <span className="wrap-anywhere max-w-full shrink-0 self-baseline" style={{ fontWeight: CAPTION_WEIGHT }}>
        {row.text}
        <span className={TENTATIVE_TEXT_CLASS}>{row.tail}</span>
      </span>
    </p>
  )
}

const RTL_LETTER = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u
const RTL_LETTERS = new RegExp(RTL_LETTER, 'gu')

/** By most letters of the whole block: a row that begins with a foreign name keeps its side. */
function isRtl(rows: readonly CaptionRow[], blockId: string): boolean {
  if (!rows.some((row) => row.blockId === blockId && RTL_LETTER.test(row.text + row.tail))) return false
  const text = rows.flatMap((row) => (row.blockId === blockId ? [row.text, row.tail] : [])).join('')
  return (text.match(RTL_LETTERS)?.length ?? 0) * 2 > (text.match(/\p{L}/gu)?.length ?? 0)
}

/** The rows move up a line at a time, so that the eye can follow them. */
function useSlidingRows(rows: readonly CaptionRow[], lineHeight: number) {
  const list = useRef<HTMLDivElement>(null)
  const keys = useRef<string[]>([])
  const lineHeightNow = useEffectEvent(() => lineHeight)
  useLayoutEffect(() => {
    const next = rows.map(({ key }) => key)
    const advance = captionAdvance(keys.current, next)
    keys.current = next
    if (advance === 0 || prefersStillness.matches) return
    const from = { transform: `translateY(${advance * lineHeightNow()}px)` }
    list.current?.animate([from, { transform: 'none' }], { duration: SLIDE_MS, easing: 'ease-out' })
  }, [rows])
  return list
}

function useWindowSize() {
  const [size, setSize] = useState(readWindowSize)
  useWindowEvent('resize', () => setSize(readWindowSize()))
  return size
}

function readWindowSize() {
  return { width: window.innerWidth, height: window.innerHeight }
}

/** Whether the account keeps voices that were met in person. */
function useCanRememberVoices(): boolean {
  const [canRemember, setCanRemember] = useState(false)
  useEffect(() => {
    desktop.offline.voice.inPerson
      .status()
      .then(({ enabled }) => setCanRemember(enabled), logFailure('[LiveCaptions] voices status not read:'))
  }, [])
  return canRemember
}

interface ControlsProps {
  settings: CaptionSettings
  canRememberVoices: boolean
  onChange(changes: Partial<CaptionSettings>): void
  onResize(size: Size): void
}

/** Whether the window grows upwards. The controls then stand at its bottom, or they would run away from the mouse. */
function isLowOnScreen(): boolean {
  const { availTop = 0, availHeight } = screen as Screen & { availTop?: number }
  return window.screenY + window.innerHeight / 2 > availTop + availHeight / 2
}

/** The window never takes the keyboard from the call, so these are for the mouse alone. */
function Controls({ settings, canRememberVoices, onChange, onResize }: ControlsProps) {
  const { t } = useT(liveCaptionsWords)
  const { fontPx, opacity, theme, flow } = settings
  const isDark = theme === 'dark'
  const isByWords = flow === 'words'
  const [isLow] = useState(isLowOnScreen)
  return (
    <div
      role="toolbar"
      className={cn(
        'absolute end-2 flex items-center gap-0.5 rounded-control bg-card2 p-0.5 shadow-pop inset-ring inset-ring-line2',
        isLow ? 'bottom-2' : 'top-2',
      )}
    >
      <HeldButton label={t('liveCaptionsSmaller')} onStep={() => onChange({ fontPx: fontPx - CAPTION_FONT_PX_STEP })}>
        <AArrowDown />
      </HeldButton>
      <HeldButton label={t('liveCaptionsLarger')} onStep={() => onChange({ fontPx: fontPx + CAPTION_FONT_PX_STEP })}>
        <AArrowUp />
      </HeldButton>
      <input
        type="range"
        aria-label={t('liveCaptionsOpacity')}
        title={t('liveCaptionsOpacity')}
        min={CAPTION_OPACITY_MIN}
        max={CAPTION_OPACITY_MAX}
        step={0.02}
        value={opacity}
        onChange={({ target }) => onChange({ opacity: target.valueAsNumber })}
        className="mx-1.5 w-18 accent-tx2"
      />
      <Control
        label={t(isDark ? 'liveCaptionsLight' : 'liveCaptionsDark')}
        onClick={() => onChange({ theme: isDark ? 'light' : 'dark' })}
      >
        {isDark ? <Sun /> : <Moon />}
      </Control>
      <Control
        label={t(isByWords ? 'liveCaptionsByLines' : 'liveCaptionsByWords')}
        onClick={() => onChange({ flow: isByWords ? 'lines' : 'words' })}
      >
        {isByWords ? <TextQuote /> : <WholeWord />}
      </Control>
      {canRememberVoices && (
        <Control label={t('liveCaptionsRememberVoice')} onClick={() => desktop.liveCaptions.rememberVoice()}>
          <UserRoundPlus />
        </Control>
      )}
      <Control label={t('liveCaptionsClose')} onClick={() => desktop.liveCaptions.close()}>
        <X />
      </Control>
      <Grip label={t('liveCaptionsResize')} onResize={onResize} />
    </div>
  )
}

interface ControlProps extends Omit<ButtonProps, 'children'> {
  label: string
  children: ReactNode
}

/** The window has no room for a tooltip of the kit. */
function Control({ label, ...props }: ControlProps) {
  return <Button size="icon-sm" variant="ghost" aria-label={label} title={label} {...props} />
}

/** Goes on for as long as it is pressed. */
function HeldButton({ label, onStep, children }: { label: string; onStep(): void; children: ReactNode }) {
  const [isHeld, setHeld] = useState(false)
  const step = useEffectEvent(onStep)
  useEffect(() => {
    if (!isHeld) return
    const timer = setInterval(() => step(), 150)
    return () => clearInterval(timer)
  }, [isHeld])
  return (
    <Control
      label={label}
      onClick={onStep}
      onPointerDown={({ currentTarget, pointerId }) => {
        // The window grows while the button is held, which moves it away from the pointer for a moment.
        currentTarget.setPointerCapture(pointerId)
        setHeld(true)
      }}
      onLostPointerCapture={() => setHeld(false)}
    >
      {children}
    </Control>
  )
}

function Grip({ label, onResize }: { label: string; onResize(size: Size): void }) {
  const start = useRef<{ x: number; y: number } | null>(null)

  function begin({ currentTarget, pointerId, screenX, screenY }: PointerEvent): void {
    currentTarget.setPointerCapture(pointerId)
    start.current = { x: window.innerWidth - screenX, y: window.innerHeight - screenY }
  }

  function drag({ screenX, screenY }: PointerEvent): void {
    if (!start.current) return
    onResize({ width: start.current.x + screenX, height: start.current.y + screenY })
  }

  return (
    <Control
      label={label}
      className="cursor-nwse-resize touch-none"
      onPointerDown={begin}
      onPointerMove={drag}
      onPointerUp={() => {
        start.current = null
      }}
    >
      <MoveDiagonal2 />
    </Control>
  )
}
