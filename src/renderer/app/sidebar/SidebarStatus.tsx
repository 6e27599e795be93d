/*
 * Stacks the notices about background work in one scrolling column of the sidebar. Whether a piece
 * shows is left to the piece itself. The column decides only about the online status bar, which it
 * leaves out when the window has a title bar.
 */
import { LocalModeStatus } from '@renderer/components/status/local-mode/LocalModeStatus'
import { OnlineStatusBar } from '@renderer/components/status/OnlineStatusBar'
import { PostProcessingPill } from '@renderer/components/status/pills/PostProcessingPill'
import { QueueStatusStrip } from '@renderer/components/status/pills/QueueStatusStrip'
import { RecordingPill } from '@renderer/components/status/pills/RecordingPill'
import { RecoveryPill } from '@renderer/components/status/pills/RecoveryPill'
import { SyncIndicator } from '@renderer/components/status/pills/SyncIndicator'
import { UpdateBannerPill } from '@renderer/components/status/pills/UpdateBannerPill'
import { useHasTitleBar } from '../title-bar/TitleBar'

/** What runs in the background. Each piece draws nothing while it has nothing to say. */
export function SidebarStatus() {
  const hasTitleBar = useHasTitleBar()
  // With no piece drawn the column has no children, and `empty:hidden` takes it away together with
  // its margin. A wrapper element around a piece would defeat that.
  return (
    <div className="relative mb-1.5 flex min-h-0 flex-col gap-px overflow-y-auto empty:hidden">
      <SyncIndicator />
      <RecordingPill />
      <RecoveryPill />
      <QueueStatusStrip />
      <PostProcessingPill />
      <UpdateBannerPill />
      {!hasTitleBar && (
        <OnlineStatusBar className="h-7 gap-3.75 px-3.75 text-small rail:overflow-hidden rail:whitespace-nowrap" />
      )}
      <LocalModeStatus />
    </div>
  )
}
