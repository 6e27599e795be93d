import { ActivityCenter } from '@renderer/components/activity/ActivityCenter'
import { ErrorBoundary } from '@renderer/components/page/ErrorBoundary'
import { useShortWindow } from '@renderer/components/page/use-short-window'
import { IconButton } from '@renderer/components/ui/IconButton'
import { ariaShortcut, isMacPlatform, shortcutLabel } from '@renderer/lib/appearance'
import { launchValues } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { useFramePanels } from '@renderer/lib/navigation/frame-panels'
import { PLACES } from '@renderer/lib/navigation/places'
import { SHORTCUTS } from '@renderer/lib/navigation/shortcuts'
import { CircleQuestionMark, PanelLeftClose, PanelLeftOpen, Search } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useLocation } from 'react-router'
import { MacSidebarTitleRow } from '../title-bar/MacSidebarTitleRow'
import { frameWords } from '../words'
import { activeFlowItem } from './active-item'
import { BoardLines } from './BoardLines'
import { NavButton, NavLine } from './NavLine'
import { NewMenu } from './NewMenu'
import { SidebarCollections } from './SidebarCollections'
import { SidebarStatus } from './SidebarStatus'
import { UserMenu } from './UserMenu'
import { RailContext, useRail } from './use-rail'

const SHORT_WINDOW_HEIGHT = 700

export function FlowSidebar({ onOpenSearch }: { onOpenSearch(): void }) {
  const { t } = useT(frameWords)
  const location = useLocation()
  const active = activeFlowItem(location.pathname, location.search)
  const { openPanel, open } = useFramePanels()
  const isShort = useShortWindow(SHORT_WINDOW_HEIGHT)
  const { isNarrow, isRail, toggle } = useRail()

  return (
    <RailContext value={isRail}>
      <nav
        data-flow-sidebar
        data-short={isShort ? '' : undefined}
        data-rail={isRail ? '' : undefined}
        aria-label={t('sidebarLabel')}
        onKeyDown={moveBetweenLines}
        className="flex w-sidebar shrink-0 select-none flex-col gap-2.5 p-2.5 in-data-title-bar:pt-1.5 data-rail:[--qv-sidebar:56px]"
      >
        {launchValues.isFrameless && isMacPlatform() && !isNarrow && <MacSidebarTitleRow />}
        <div className="flex rail:flex-col gap-1.5">
          <NewMenu />
          <IconButton
            label={t('searchOpen')}
            shortcut={shortcutLabel(SHORTCUTS.search)}
            aria-keyshortcuts={ariaShortcut(SHORTCUTS.search)}
            aria-haspopup="dialog"
            tooltipSide="bottom"
            onClick={onOpenSearch}
            className="size-9.5 rail:size-9 rounded-row"
          >
            <Search className="size-4.5" />
          </IconButton>
        </div>

        {/* The scroll bar stands in the sidebar's margin, so that the lines keep their width. */}
        <div className="mask-b-from-[calc(100%-18px)] relative -me-2.5 min-h-24 flex-1 scroll-pb-5 overflow-y-auto overflow-x-hidden not-hover:[&::-webkit-scrollbar-thumb]:bg-transparent">
          <div className="flex w-[calc(var(--qv-sidebar)-20px)] flex-col gap-px pb-3">
            <BoardLines active={active} />
            <ErrorBoundary resetKey={location}>
              <SidebarCollections active={active} />
            </ErrorBoundary>
          </div>
        </div>

        <div className="flex min-h-0 flex-col gap-px">
          {/* On top, as its lines come and go: none of the others may move under the pointer. */}
          <ErrorBoundary resetKey={location}>
            <SidebarStatus />
          </ErrorBoundary>
          {isNarrow && (
            <NavButton
              icon={isRail ? PanelLeftOpen : PanelLeftClose}
              label={t(isRail ? 'sidebarWiden' : 'sidebarNarrow')}
              className="rtl:*:first:-scale-x-100"
              onClick={toggle}
            />
          )}
          <NavLine
            id="settings"
            href={PLACES.settings.href}
            icon={PLACES.settings.icon}
            label={t(PLACES.settings.label)}
            isCurrent={active === 'settings'}
          />
          <NavButton
            data-nav="help"
            icon={CircleQuestionMark}
            label={t('v2ShellHelp')}
            isCurrent={active === 'help'}
            aria-haspopup="dialog"
            aria-expanded={openPanel === 'help'}
            onClick={() => open('help')}
          />
          <ErrorBoundary resetKey={location}>
            <ActivityCenter />
          </ErrorBoundary>
          <UserMenu />
        </div>
      </nav>
    </RailContext>
  )
}

function moveBetweenLines(event: KeyboardEvent<HTMLElement>): void {
  const lines = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-nav]')].filter((line) =>
    line.checkVisibility(),
  )
  const from = lines.indexOf(event.target as HTMLElement)
  const to = { ArrowDown: from + 1, ArrowUp: from - 1, Home: 0, End: lines.length - 1 }[event.key]
  if (from < 0 || to === undefined) return
  event.preventDefault()
  lines[to]?.focus()
}
