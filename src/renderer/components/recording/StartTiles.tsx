import { cn } from '@renderer/components/ui/cn'
import { ELEVATION } from '@renderer/components/ui/elevation'
import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'

export interface StartTile<Id> {
  id: Id
  /** The strokes of a drawing 72 wide and 44 high. */
  icon: ReactNode
  title: string
  body: string
  /** Disables the tile, and is shown in place of its body. */
  unavailableReason?: string
}

interface StartTilesProps<Id> {
  /** The first one leads. */
  tiles: readonly StartTile<Id>[]
  onPick(id: Id): void
}

export function StartTiles<Id extends string>({ tiles, onPick }: StartTilesProps<Id>) {
  return (
    <div className="@container">
      <div className={cn('grid gap-4', tiles.length > 3 ? '@min-[560px]:grid-cols-3' : '@min-[560px]:grid-cols-2')}>
        {tiles.map((tile, index) => (
          <Tile key={tile.id} tile={tile} leads={index === 0} onPick={() => onPick(tile.id)} />
        ))}
      </div>
    </div>
  )
}

function Tile({ tile, leads, onPick }: { tile: StartTile<string>; leads: boolean; onPick(): void }) {
  const { id, icon, title, body, unavailableReason } = tile
  const isAvailable = !unavailableReason
  return (
    <button
      type="button"
      data-start-tile={id}
      aria-disabled={!isAvailable}
      onClick={isAvailable ? onPick : undefined}
      className={cn(
        'group relative flex flex-col items-start rounded-window p-6 text-start transition',
        leads && ['col-span-full min-h-48', ELEVATION[3]],
        !leads && isAvailable && [ELEVATION[1], 'hover:inset-ring hover:inset-ring-line2'],
        !isAvailable && 'cursor-not-allowed text-tx2 inset-ring inset-ring-line2',
      )}
    >
      <svg
        aria-hidden
        viewBox="0 0 72 44"
        strokeWidth={4}
        strokeLinecap="round"
        className={cn('mb-5 fill-none rtl:-scale-x-100', leads ? 'mb-auto w-24' : 'w-18', !isAvailable && 'opacity-50')}
      >
        {icon}
      </svg>
      <span className={cn('font-strong', leads ? 'pt-5 text-lead' : 'text-head')}>{title}</span>
      <span className="mt-0.5 text-pretty text-tx2">{unavailableReason ?? body}</span>
      {leads && (
        <span className="absolute end-6 top-6 grid size-9 place-items-center rounded-round bg-acc text-onacc transition group-hover:bg-acchover">
          <ArrowRight className="rtl:-scale-x-100" />
        </span>
      )}
    </button>
  )
}
