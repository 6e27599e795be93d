import { LocalModeStatus } from '@renderer/components/status/local-mode/LocalModeStatus'
import { OnlineStatusBar } from '@renderer/components/status/OnlineStatusBar'
import { useHasTitleBar } from '../title-bar/TitleBar'

/** What runs in the background. Each piece draws nothing while it has nothing to say. */
export function SidebarStatus() {
  const hasTitleBar = useHasTitleBar()
  return (
    <div className="relative mt-1.5 flex min-h-0 flex-col gap-px overflow-y-auto empty:hidden">
      <LocalModeStatus />
      {!hasTitleBar && <OnlineStatusBar className="h-7 gap-3.75 px-3.75 text-small" />}
    </div>
  )
}
