/*
 * Shows one announcement as a dialog, with the icon and colours of its category and its content as
 * Markdown. It keeps no open state of its own: closing it only calls `onDismiss`, and it
 * disappears when the parent stops rendering it.
 */
import { MarkdownText } from '@renderer/components/markdown/MarkdownText'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogTitle,
} from '@renderer/components/ui/Dialog'
import { useT } from '@renderer/lib/i18n'
import { statusWords } from '../words'
import { type AnnouncementProps, lookOf } from './categories'

/**
 * A default export, because the banner loads it with `lazy`, which takes the module's default.
 */
export default function AnnouncementDialog({ announcement, onDismiss }: AnnouncementProps) {
  const { t } = useT(statusWords)
  const { Icon, fillClasses, iconClasses } = lookOf(announcement)
  // `open` is constant, so each request to close, the button's included, ends in `onDismiss`.
  return (
    <Dialog open onOpenChange={onDismiss}>
      <DialogContent className="gap-2">
        <span className={cn('mb-2 grid size-10 shrink-0 place-items-center rounded-row', fillClasses)}>
          <Icon className={cn('size-4.5', iconClasses)} />
        </span>
        <DialogTitle dir="auto">{announcement.title}</DialogTitle>
        <DialogDescription asChild>
          <div>
            <MarkdownText text={announcement.content} />
          </div>
        </DialogDescription>
        <DialogFooter className="mt-4">
          <DialogClose asChild>
            <Button variant="main">{t('announcementClose')}</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
