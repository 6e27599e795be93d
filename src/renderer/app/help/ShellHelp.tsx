import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { Sheet, SheetContent, SheetDescription, SheetTitle } from '@renderer/components/ui/Sheet'
import { useT } from '@renderer/lib/i18n'
import { useSupportUnread } from '@renderer/lib/library/counts'
import { usePageFocusAfter } from '@renderer/lib/navigation/page-focus'
import { REPLAY_WELCOME_EVENT } from '@renderer/lib/onboarding/record'
import { useRef } from 'react'
import { Link, useLocation } from 'react-router'
import { frameWords } from '../words'
import { helpSectionFor } from './help-sections'
import { ShortcutList } from './ShortcutList'

export function ShellHelp({ open, onClose }: { open: boolean; onClose(): void }) {
  const { t } = useT(frameWords)
  const { pathname, search } = useLocation()
  const { content, titleKey } = helpSectionFor(pathname, search)
  const focus = usePageFocusAfter()
  const wantsWelcome = useRef(false)

  function onClosed(event: Event) {
    focus.onCloseAutoFocus(event)
    // Once the focus is back on the panel's opener, where the welcome will leave it too.
    if (wantsWelcome.current) queueMicrotask(() => window.dispatchEvent(new Event(REPLAY_WELCOME_EVENT)))
    wantsWelcome.current = false
  }

  return (
    <Sheet open={open} onOpenChange={onClose}>
      <SheetContent className="gap-0 overflow-hidden p-0" onCloseAutoFocus={onClosed}>
        <SheetTitle className="ps-6.5 pe-12 pt-6 pb-1">{t(titleKey)}</SheetTitle>
        <div
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and takes the focus so that the keys can
          tabIndex={0}
          className="mx-2 mb-1 flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto rounded-control px-4.5 pt-1 pb-5 -outline-offset-2!"
        >
          <div>
            <SheetDescription className="text-tx">{t(content.whatItDoes)}</SheetDescription>
            <ul className="mt-3 flex list-disc flex-col gap-1.5 ps-4 text-tx2 marker:text-line2">
              {content.tips.map((tip) => (
                <li key={tip}>{t(tip)}</li>
              ))}
            </ul>
          </div>
          <ShortcutList />
        </div>
        <footer className="flex flex-wrap justify-between gap-2 border-t px-3.5 py-3.5">
          <Button
            variant="ghost"
            onClick={() => {
              wantsWelcome.current = true
              onClose()
            }}
          >
            {t('helpReplayWelcome')}
          </Button>
          <ContactSupport
            onClick={() => {
              focus.leaveForPage()
              onClose()
            }}
          />
        </footer>
      </SheetContent>
    </Sheet>
  )
}

function ContactSupport({ onClick }: { onClick(): void }) {
  const { t, number } = useT(frameWords)
  const unread = useSupportUnread()
  return (
    <Button asChild>
      <Link to="/support" onClick={onClick}>
        {t('helpContactSupport')}
        {unread > 0 && (
          <Badge role="img" aria-label={t('helpSupportUnread', { count: unread })}>
            {number(unread)}
          </Badge>
        )}
      </Link>
    </Button>
  )
}
