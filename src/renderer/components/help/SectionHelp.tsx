/*
 * Holds the parts that explain a section of the application: a welcome banner, a help button and a
 * side panel with features, keys and tips. `useSectionHelp` ties them together: it opens and
 * closes the window's shared panel and can bring a dismissed banner back. Banner and hook meet
 * through the same `bannerKey`, not through props. The texts come as functions that are called
 * during rendering.
 */
import { accentColour, accentShade, PageIcon } from '@renderer/components/page/PageIcon'
import { type Shortcut, ShortcutRows } from '@renderer/components/page/shortcuts'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Sheet, SheetContent, SheetDescription, SheetTitle } from '@renderer/components/ui/Sheet'
import { commonWords, useT } from '@renderer/lib/i18n'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { usePageFocusAfter } from '@renderer/lib/navigation/page-focus'
import { separatorBetween } from '@shared/text/transcript-find'
import { ArrowRight, BookOpen, CircleQuestionMark, type LucideIcon, X } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { Link } from 'react-router'
import { bannerKey, useHelpDismissed } from './dismissals'
import type { BannerContent, HelpSource, PanelContent, SectionContent } from './sections'
import { helpWords } from './words'

/** The window has one help panel, which shows the help of the page. */
export function useSectionHelp({ sectionKey }: SectionContent) {
  const { openPanel, open, close } = useFramePanels()
  const { reset } = useHelpDismissed(bannerKey(sectionKey))
  // `openPanel` holds a single name, so this turns false as soon as another panel takes its place.
  return {
    isOpen: openPanel === 'help',
    open: () => open('help'),
    close,
    resetBanner() {
      // Tells every component that reads this key, so a banner on the page returns at once, and
      // closing the panel uncovers it.
      reset()
      close()
    },
  }
}

export function HelpButton({ onClick, className }: { onClick(): void; className?: string }) {
  const { t } = useT(helpWords)
  return (
    <IconButton size="sm" label={t('helpButtonLabel')} aria-haspopup="dialog" onClick={onClick} className={className}>
      <CircleQuestionMark />
    </IconButton>
  )
}

interface BannerCardProps extends Pick<SectionContent, 'sectionKey' | 'icon' | 'accent'> {
  content: HelpSource<BannerContent>
  className?: string
}

/** Welcomes the person to a part of the application, until they close it. */
export function BannerCard({ sectionKey, content, icon, accent, className }: BannerCardProps) {
  const { t } = useT(helpWords)
  const common = useT(commonWords)
  // Has to be the same key as in `useSectionHelp`, or the panel could not bring this card back.
  const { dismissed, dismiss } = useHelpDismissed(bannerKey(sectionKey))
  // Stands after the hooks, whose number must not change between renders, and before `content()`,
  // which a closed banner does not need.
  if (dismissed) return null
  const { title, bullets } = content()
  return (
    <aside
      aria-label={title}
      className={cn('relative mb-6 flex shrink-0 gap-4 rounded-card p-5 pe-12', className)}
      style={accentShade(accent)}
    >
      <PageIcon icon={icon} accent={accent} />
      <div className="min-w-0">
        <h2 className="font-strong text-head">{title}</h2>
        <ul className="mt-1.5 flex flex-col gap-1 text-pretty text-tx2">
          {bullets.map(({ strong, text }) => (
            <li key={strong} className="flex gap-2">
              <ArrowRight
                aria-hidden
                className="mt-1 size-3.5 shrink-0 rtl:-scale-x-100"
                style={{ color: accentColour(accent) }}
              />
              <span className="min-w-0">
                <strong className="font-label text-tx">{strong}</strong>
                {separatorBetween(strong, text)}
                {text}
              </span>
            </li>
          ))}
        </ul>
        <Button size="sm" className="mt-3.5" onClick={dismiss}>
          {t('helpGotIt')}
        </Button>
      </div>
      <IconButton size="sm" label={common.t('close')} onClick={dismiss} className="absolute end-3 top-3">
        <X />
      </IconButton>
    </aside>
  )
}

/**
 * The panel keeps no state of its own about being open: `open` comes from the owner, who has to
 * change it when `onClose` is called.
 */
interface HelpPanelProps {
  content: HelpSource<PanelContent>
  title: string
  open: boolean
  onClose(): void
  onResetBanner(): void
  /** After the focus is back where it was. */
  onClosed?(): void
  children?: ReactNode
  footer?: ReactNode
}

/** Every link in it leads to a page, and closes it. */
export function HelpPanel({
  content,
  title,
  open,
  onClose,
  onResetBanner,
  onClosed,
  children,
  footer,
}: HelpPanelProps) {
  const { t } = useT(helpWords)
  // Decides where the focus goes once the panel has closed: back to where it was, or to the new
  // page after a link.
  const focus = usePageFocusAfter()
  const { whatItDoes, keyFeatures, shortcuts, powerTips, kbArticleSlug } = content()

  function closeForLink({ target }: MouseEvent) {
    // One handler on the whole sheet covers the links in `children` and `footer` as well. A click
    // often lands on an icon or text inside the link, so `closest` looks upwards for it; clicks on
    // plain buttons find no link and leave the panel open.
    if (!(target instanceof Element && target.closest('a'))) return
    // Comes before `onClose`, because closing leads to `onCloseAutoFocus`, which by then has to
    // know that a page takes over.
    focus.leaveForPage()
    onClose()
  }
  function onCloseAutoFocus(event: Event) {
    // The focus is settled first, so an `onClosed` that moves it elsewhere has the last word.
    focus.onCloseAutoFocus(event)
    onClosed?.()
  }

  // The sheet has no trigger of its own here, so the change it reports is a wish to close, by
  // Escape for example. `onClose` takes no argument and ignores the value passed.
  return (
    <Sheet open={open} onOpenChange={onClose}>
      <SheetContent className="gap-0 overflow-hidden p-0" onCloseAutoFocus={onCloseAutoFocus} onClick={closeForLink}>
        <SheetTitle className="ps-6.5 pe-12 pt-6 pb-1">{title}</SheetTitle>
        <div
          // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and takes the focus so that the keys can
          tabIndex={0}
          className="mx-2 mb-1 flex min-h-0 flex-1 flex-col gap-6 overflow-y-auto rounded-control px-4.5 pt-1 pb-5 -outline-offset-2!"
        >
          <SheetDescription className="text-tx">{whatItDoes}</SheetDescription>
          <IconLines title={t('helpKeyFeatures')} lines={keyFeatures} />
          {shortcuts.length > 0 && <KeyRows title={t('helpKeys')} rows={shortcuts} />}
          <IconLines title={t('helpPowerTips')} lines={powerTips} />
          <div className="flex flex-wrap gap-2">
            <Button asChild variant="outline" size="sm">
              <Link to={`/help?article=${kbArticleSlug}`}>
                <BookOpen className="size-3.5" />
                {t('helpReadMore')}
              </Link>
            </Button>
            <Button variant="ghost" size="sm" onClick={onResetBanner}>
              {t('helpShowHints')}
            </Button>
          </div>
          {children}
        </div>
        {footer && <footer className="flex flex-wrap justify-between gap-2 border-t px-3.5 py-3.5">{footer}</footer>}
      </SheetContent>
    </Sheet>
  )
}

/**
 * `text` is the React key of a line, so no two lines in one list may read the same. The icon is
 * renamed with a capital because JSX takes a lower-case name for an HTML tag.
 */
function IconLines({ title, lines }: { title: string; lines: { icon: LucideIcon; text: string }[] }) {
  return (
    <section>
      <h3 className="mb-2 font-strong">{title}</h3>
      <ul className="flex flex-col gap-2 text-pretty text-tx2">
        {lines.map(({ icon: Icon, text }) => (
          <li key={text} className="flex gap-3">
            <Icon aria-hidden className="mt-0.5 size-4 shrink-0 text-tx3" />
            <span className="min-w-0">{text}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}

/** What each key does, as rows with the keys at their end. */
export function KeyRows({ title, rows }: { title: string; rows: Shortcut[] }) {
  // Draws its heading even when `rows` is empty, which is why `HelpPanel` checks the length before
  // using it.
  return (
    <section>
      <h3 className="mb-1.5 font-strong">{title}</h3>
      <ShortcutRows rows={rows} />
    </section>
  )
}
