import { cn } from '@renderer/components/ui/cn'
import { type ReactNode, useSyncExternalStore } from 'react'

const TWO_COLUMNS_FROM_PX = 1600
const MIN_CARDS_TO_SPLIT = 4

/** The cards of a tab. Two columns are filled one after the other, so that the Tab key follows the list. */
export function SettingsCards({ cards }: { cards: Record<string, ReactNode> }) {
  const isWide = useSyncExternalStore(onResize, () => window.innerWidth >= TWO_COLUMNS_FROM_PX)
  const { left, right, split } = splitSettingsCards(Object.entries(cards))
  const hasTwo = isWide && split
  return (
    <div
      data-settings-columns={hasTwo ? 'two' : 'one'}
      className={cn('grid gap-4', hasTwo ? 'grid-cols-2 items-start' : 'grid-cols-1')}
    >
      {Object.entries({ left, right }).map(([side, column]) => (
        <div key={side} data-settings-column={side} className={hasTwo ? 'flex flex-col gap-4' : 'contents'}>
          {column.map(([key, card]) => (
            <div key={key} data-settings-card={key} className="empty:hidden">
              {card}
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}

function splitSettingsCards<Card>(cards: Card[]) {
  const middle = Math.ceil(cards.length / 2)
  return { left: cards.slice(0, middle), right: cards.slice(middle), split: cards.length >= MIN_CARDS_TO_SPLIT }
}

function onResize(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}
