/*
 * Draws the tabs above the help pages, with the number of unread support answers on the second one
 * and the help button at the end. The section passed in decides both which tab is current and
 * whose help the button belongs to.
 */
import { PageTab, PageTabs } from '@renderer/components/page/PageTabs'
import { Badge } from '@renderer/components/ui/Badge'
import { useT } from '@renderer/lib/i18n'
import { useSupportUnread } from '@renderer/lib/library/counts'
import { SUPPORT_ROUTE } from '@renderer/lib/support/support-link'
import { HelpButton, useSectionHelp } from './SectionHelp'
import { type SectionContent, supportHelp } from './sections'
import { helpWords } from './words'

/** The help centre and the questions to support are two tabs of one place. */
export function HelpTabs({ section }: { section: SectionContent }) {
  const { t, number } = useT(helpWords)
  const { open } = useSectionHelp(section)
  const unread = useSupportUnread()
  // Compares the object itself, so the support page has to pass `supportHelp` and not a copy; any
  // other section marks the articles as current.
  const isSupport = section === supportHelp
  return (
    <PageTabs end={<HelpButton onClick={open} className="mb-1.5" />}>
      <PageTab to="/help" isCurrent={!isSupport}>
        {t('helpTabArticles')}
      </PageTab>
      <PageTab to={SUPPORT_ROUTE} isCurrent={isSupport}>
        {t('helpTabQuestions')}
        {unread > 0 && (
          <Badge role="img" aria-label={t('helpSupportUnread', { count: unread })} className="ms-2">
            {number(unread)}
          </Badge>
        )}
      </PageTab>
    </PageTabs>
  )
}
