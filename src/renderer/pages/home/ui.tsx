/** Small pieces that the cards of Home are made of. */

import { cn } from '@renderer/components/ui/cn'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { PhotoAvatar } from '@renderer/components/ui/PhotoAvatar'
import { collectionSwatch, SWATCH_CLASS } from '@renderer/lib/collections/colors'
import type { CollectionLabel } from '@shared/cloud/collections'
import { Check } from 'lucide-react'
import type { ReactNode } from 'react'

/** On every button that records. */
export function RecordMark() {
  return <LogoBars className="text-current" />
}

type OfCollection = { collection?: CollectionLabel | null }

/** A neutral one belongs to no collection. */
function Swatch({ collection }: OfCollection) {
  return (
    <span
      aria-hidden
      className={cn(
        'size-1.75 shrink-0 rounded-[2px]',
        collection ? SWATCH_CLASS[collectionSwatch(collection)] : 'bg-line2',
      )}
    />
  )
}

interface CardTitleProps extends OfCollection {
  id: string
  /** Beside the title, at the end of its line. */
  action?: ReactNode
  children: ReactNode
}

export function CardTitle({ id, collection, action, children }: CardTitleProps) {
  return (
    <div className="mb-3 flex min-h-8 items-center gap-2.5">
      <Swatch collection={collection} />
      <h2 id={id} className="min-w-0 flex-1 truncate font-strong text-head">
        {children}
      </h2>
      {action}
    </div>
  )
}

/** The name of a recording or a meeting, in its own direction and at the start of the line. */
export function Name({ className, children }: { className?: string; children: string }) {
  return <bdi className={cn('block w-fit max-w-full truncate', className)}>{children}</bdi>
}

const EDGE_CLASSES = {
  blue: 'from-ce-blue',
  amber: 'from-ce-amber',
  rose: 'from-ce-rose',
  lime: 'from-ce-lime',
  emerald: 'from-ce-emerald',
  slate: 'from-ce-slate',
}

/** The card's upper edge in the colour of its collection. */
export function CardEdge({ collection }: OfCollection) {
  if (!collection) return null
  const swatch = collectionSwatch(collection)
  return (
    <span
      aria-hidden
      data-card-edge={swatch}
      className={cn(
        'pointer-events-none absolute inset-x-5 top-0 h-0.5 bg-linear-to-r to-transparent rtl:bg-linear-to-l',
        EDGE_CLASSES[swatch],
      )}
    />
  )
}

/** Marks the one card that leads the board. */
export function HeroGlow() {
  return <span aria-hidden className="pointer-events-none absolute start-0 top-6 h-13.5 w-0.75 rounded-round bg-acc" />
}

const TONES = ['text-voice-1', 'text-voice-2', 'text-voice-3', 'text-voice-4', 'text-voice-5', 'text-voice-6']

/** Somebody's initials, always in the same tone. */
export function Avatar({ label, seed }: { label: string; seed: string }) {
  return (
    <PhotoAvatar fallback={label} fallbackClassName={toneOf(seed)} className="size-6 text-[10px] ring-2 ring-card" />
  )
}

export function toneOf(seed: string): string | undefined {
  let hash = 0
  for (const character of seed) hash = (Math.imul(hash, 31) + character.charCodeAt(0)) | 0
  return TONES[Math.abs(hash) % TONES.length]
}

interface TickBoxProps {
  done: boolean
  /** What is ticked off. */
  label: string
  disabled?: boolean
  onClick(): void
}

export function TickBox({ done, label, disabled, onClick }: TickBoxProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box can't be drawn round with a mark of ours
    <button
      type="button"
      role="checkbox"
      aria-checked={done}
      aria-label={label}
      // The attribute `disabled` would take the focus away from whoever ticks by keyboard.
      aria-disabled={disabled}
      onClick={disabled ? undefined : onClick}
      className={cn(
        'relative mt-0.5 grid size-4.5 shrink-0 place-items-center rounded-round transition-colors after:absolute after:-inset-1.75',
        done ? 'bg-ok text-card' : 'inset-ring-[1.5px] inset-ring-tx3 hover:inset-ring-ok',
      )}
    >
      {done && <Check className="size-3 stroke-[3.2]" />}
    </button>
  )
}

/** A circle that says whether something is done, and can't be pressed. */
export function DoneMark({ done }: { done: boolean }) {
  return (
    <span
      aria-hidden
      className={cn(
        'mt-0.5 grid size-4.5 shrink-0 place-items-center rounded-round',
        done ? 'bg-ok text-card' : 'inset-ring-[1.5px] inset-ring-tx3',
      )}
    >
      {done && <Check className="size-3 stroke-[3.2]" />}
    </span>
  )
}
