/*
 * Shows a welcome dialog with three translated points and a button that closes it. It starts
 * closed and opens when the window receives the replay event, so whoever wants it shown dispatches
 * that event and needs no reference to the component. Whether it is open is kept in the component
 * itself, so an event sent while it is not mounted is lost.
 */
import { Button } from '@renderer/components/ui/Button'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { LogoBars } from '@renderer/components/ui/LogoBars'
import { shortcutLabel } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { Laptop, Plus, Search } from 'lucide-react'
import { useState } from 'react'
import { frameWords } from '../words'

export const REPLAY_WELCOME_EVENT = 'quorvel:replay-welcome'

/**
 * Makes the event known to the typed listeners of the window. The computed key needs the
 * constant's literal type; widened to string, it could no longer name a member here.
 */
declare global {
  interface WindowEventMap {
    [REPLAY_WELCOME_EVENT]: Event
  }
}

/** Opens only when it is asked for. */
export function WelcomeModal() {
  const { t } = useT(frameWords)
  const [isOpen, setIsOpen] = useState(false)
  // An event that comes while the dialog is open sets the same value again and changes nothing.
  useWindowEvent(REPLAY_WELCOME_EVENT, () => setIsOpen(true))

  // Built during render so that the texts follow the current language. The titles also serve as
  // list keys below, so they have to differ from one another.
  const points = [
    { Icon: Plus, title: t('welcomeNewTitle'), body: t('welcomeNewBody') },
    { Icon: Laptop, title: t('welcomeLibraryTitle'), body: t('welcomeLibraryBody') },
    {
      Icon: Search,
      title: t('welcomeSearchTitle'),
      body: t('welcomeSearchBody', { keys: shortcutLabel(SHORTCUTS.search) }),
    },
  ]

  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogContent className="gap-5">
        <LogoBars size="lg" className="self-start" />
        <DialogHeader className="gap-1">
          <DialogTitle>{t('welcomeTitle')}</DialogTitle>
          <DialogDescription>{t('welcomeBody')}</DialogDescription>
        </DialogHeader>
        <ul className="flex flex-col gap-4">
          {points.map(({ Icon, title, body }) => (
            <li key={title} className="flex gap-3.5">
              <span className="grid size-9 shrink-0 place-items-center rounded-control bg-fill text-tx2">
                <Icon />
              </span>
              <div>
                <p className="font-label">{title}</p>
                <p className="text-small text-tx2">{body}</p>
              </div>
            </li>
          ))}
        </ul>
        <DialogFooter>
          <DialogClose asChild>
            <Button variant="main">{t('exploreOnMyOwn')}</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
