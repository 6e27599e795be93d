/** What any part of the reader can ask of the page as a whole. */
import type { Seconds } from '@shared/time/durations'
import type { LucideIcon } from 'lucide-react'
import { createContext, type ReactNode, use } from 'react'
import type { PlaybackClock } from './playback-clock'

export type ReaderTab = 'summary' | 'transcript' | 'action-items' | 'notes' | 'screenshots' | 'chat'

export interface ReaderPage {
  clock: PlaybackClock
  /** Moves the player, which goes on playing or stays paused. */
  seek(time: Seconds): void
  play(): void
  /** Opens the transcript at the line of this moment, marks it for a while, and moves the player there. */
  showMoment(time: Seconds): void
  openTab(tab: ReaderTab): void
  /** Opens the chat and asks there. */
  ask(question: string): void
  /** Waits for the chat, which takes it before it asks, so that it is asked once. */
  question: string | null
  takeQuestion(): void
  /** The screenshot that a link named. */
  screenshotId: string | null
  /** Back to where the person came from, as after a delete. */
  leave(): void
}

/** What a part of the page adds to the More menu: its entries, and the dialogs that they open. */
export interface MoreMenuPart {
  items: MoreMenuItem[]
  dialogs?: ReactNode
  /** The one entry behind which the others lie. */
  submenu?: Pick<MoreMenuItem, 'id' | 'label' | 'icon'>
}

export interface MoreMenuItem {
  id: string
  label: string
  icon: LucideIcon
  onSelect(): void
  disabled?: boolean
  isDestructive?: boolean
}

export const ReaderPageContext = createContext<ReaderPage | null>(null)

export function useReaderPage(): ReaderPage {
  const page = use(ReaderPageContext)
  if (!page) throw new Error('useReaderPage works inside the reader only')
  return page
}
