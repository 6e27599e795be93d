import { HelpPanel, useSectionHelp } from '@renderer/components/help/SectionHelp'
import { helpCenterHelp } from '@renderer/components/help/sections'
import { helpWords } from '@renderer/components/help/words'
import { Badge } from '@renderer/components/ui/Badge'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useSupportUnread } from '@renderer/lib/library/counts'
import { useRecordHubStore } from '@renderer/lib/navigation/hubs'
import { REPLAY_WELCOME_EVENT } from '@renderer/lib/onboarding/record'
import { SUPPORT_ROUTE } from '@renderer/lib/support/support-link'
import { isLiveMeetingStatus } from '@renderer/meeting/state/meeting-state'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { useRef } from 'react'
import { Link, useLocation } from 'react-router'
import { frameWords } from '../words'
import { helpSectionFor } from './help-sections'
import { ShortcutList } from './ShortcutList'

/** The help of the page that is open. */
export default function ShellHelp() {
  const { t } = useT(frameWords)
  const { pathname, search } = useLocation()
  const isMeetingRunning = useMeetingStore(({ status }) => isLiveMeetingStatus(status))
  const isMeetingStart = useRecordHubStore(({ view, activeTab }) => view === 'active' && activeTab === 'meeting')
  const { content, titleKey } = helpSectionFor(pathname, search, isMeetingRunning || isMeetingStart)
  const { isOpen, close, resetBanner } = useSectionHelp(content)
  const wantsWelcome = useRef(false)

  function showWelcome() {
    // The focus is back on the panel's opener, where the welcome will leave it too.
    if (wantsWelcome.current) queueMicrotask(() => window.dispatchEvent(new Event(REPLAY_WELCOME_EVENT)))
    wantsWelcome.current = false
  }

  const replay = (
    <Button
      variant="ghost"
      onClick={() => {
        wantsWelcome.current = true
        close()
      }}
    >
      {t('helpReplayWelcome')}
    </Button>
  )
  return (
    <HelpPanel
      content={content.panel}
      title={t(titleKey)}
      open={isOpen}
      onClose={close}
      onResetBanner={resetBanner}
      onClosed={showWelcome}
      footer={
        <>
          {replay}
          <ContactSupport />
        </>
      }
    >
      {content === helpCenterHelp && <ShortcutList />}
    </HelpPanel>
  )
}

function ContactSupport() {
  const { t, number } = useT(frameWords)
  const help = useT(helpWords)
  const unread = useSupportUnread()
  return (
    <Button asChild>
      <Link to={SUPPORT_ROUTE}>
        {t('helpContactSupport')}
        {unread > 0 && (
          <Badge role="img" aria-label={help.t('helpSupportUnread', { count: unread })}>
            {number(unread)}
          </Badge>
        )}
      </Link>
    </Button>
  )
}
