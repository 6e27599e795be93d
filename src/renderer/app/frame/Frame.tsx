import { ErrorBoundary } from '@renderer/components/page/ErrorBoundary'
import { pageWords } from '@renderer/components/page/words'
import { AnnouncementBanner } from '@renderer/components/status/announcements/AnnouncementBanner'
import { DropZone } from '@renderer/components/status/drop/DropZone'
import { OnlineStatusBar } from '@renderer/components/status/OnlineStatusBar'
import { AuroraLights } from '@renderer/components/ui/AuroraLights'
import { cn } from '@renderer/components/ui/cn'
import { useAuthStore } from '@renderer/lib/account/auth-store'
import { useFlowLooks } from '@renderer/lib/appearance'
import { useT } from '@renderer/lib/i18n'
import { useClosePanelsOnPageChange, useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { holdLostFocus, PAGE_ID, useFocusOnPageChange, useSecondPressGuard } from '@renderer/lib/navigation/page-focus'
import { notify } from '@renderer/lib/notify'
import { lazy, type ReactNode, Suspense, useEffect, useLayoutEffect, useState } from 'react'
import { useLocation } from 'react-router'
import { FindInPageBar } from '../find/FindInPageBar'
import { HistoryNavigation } from '../history/HistoryNavigation'
import { useKeyboardShortcuts } from '../shortcuts/use-keyboard-shortcuts'
import { FlowSidebar } from '../sidebar/FlowSidebar'
import { publishSidebarWidth, routeRendersSidebar } from '../sidebar/geometry'
import { TitleBar, useHasTitleBar } from '../title-bar/TitleBar'
import { SkipLink } from './SkipLink'

const SearchPalette = lazy(() => import('../search/SearchPalette'))
const ShellHelp = lazy(() => import('../help/ShellHelp'))

/** What the window shows around every page. `banners` are shown above the page, inside its sheet. */
export function Frame({ banners, children }: { banners?: ReactNode; children: ReactNode }) {
  const { pathname } = useLocation()
  const isSignedIn = useAuthStore((auth) => auth.user !== null)
  const hasSidebar = isSignedIn && routeRendersSidebar(pathname)
  const hasTitleBar = useHasTitleBar()
  const open = useFramePanels((panels) => panels.open)

  useFlowLooks()
  useLayoutEffect(() => publishSidebarWidth(pathname), [pathname])
  useFocusOnPageChange(pathname)
  useSecondPressGuard()

  return (
    <div
      data-title-bar={hasTitleBar ? '' : undefined}
      className={cn('fixed inset-0 flex flex-col', hasSidebar ? 'bg-side' : 'bg-bg')}
    >
      {hasSidebar ? <SkipLink /> : <AuroraLights className="mask-b-from-0% h-57.5 *:last:hidden" />}
      <TitleBar>{isSignedIn && <OnlineStatusBar className="me-3" />}</TitleBar>
      <div className="flex min-h-0 flex-1">
        <ErrorBoundary resetKey={pathname}>
          {hasSidebar && <FlowSidebar onOpenSearch={() => open('search')} />}
        </ErrorBoundary>
        <div
          className={cn(
            'relative flex min-w-0 flex-1 flex-col',
            hasSidebar &&
              'low:overflow-y-auto overflow-clip low:overflow-x-hidden bg-bg ring ring-line in-data-title-bar:rounded-ss-card',
          )}
        >
          {banners}
          <ErrorBoundary resetKey={hasSidebar}>{hasSidebar && <AnnouncementBanner />}</ErrorBoundary>
          <main
            ref={holdLostFocus}
            id={PAGE_ID}
            tabIndex={-1}
            className="@container/page relative flex min-h-0 flex-1 flex-col outline-none"
          >
            {children}
          </main>
          <FindInPageBar />
        </div>
      </div>
      <HistoryNavigation />
      {isSignedIn && <Overlays />}
    </div>
  )
}

/** As when Quorvel was built anew under this window: what it has not loaded yet is gone. */
function PanelFailed() {
  const { t } = useT(pageWords)
  useEffect(() => {
    const action = { label: t('windowFailedReload'), onClick: () => location.reload() }
    notify('error', t('panelFailed'), { id: 'panel-failed', action })
  }, [t])
  return null
}

function Overlays() {
  const { openPanel, open, close } = useFramePanels()
  const { pathname } = useLocation()
  const [wasHelpOpened, setWasHelpOpened] = useState(false)
  if (openPanel === 'help' && !wasHelpOpened) setWasHelpOpened(true)
  useKeyboardShortcuts({ onShowCommandPalette: () => open('search') })
  useClosePanelsOnPageChange(pathname)
  return (
    <>
      <ErrorBoundary resetKey={openPanel} fallback={() => openPanel === 'search' && <PanelFailed />}>
        <Suspense>
          <SearchPalette open={openPanel === 'search'} onClose={close} />
        </Suspense>
      </ErrorBoundary>
      <ErrorBoundary resetKey={openPanel} fallback={() => openPanel === 'help' && <PanelFailed />}>
        <Suspense>{wasHelpOpened && <ShellHelp />}</Suspense>
      </ErrorBoundary>
      <DropZone />
    </>
  )
}
