import { NotificationBanner } from '@renderer/components/ui/NotificationBanner'
import { useScreenStartStore } from '@renderer/lib/screen/session/screen-recording'
import { useScreenWarningsStore } from '@renderer/lib/screen/session/warnings'
import { LowDiskNotice } from './LowDiskNotice'

/** What is wrong with the recording, the most serious first. */
export function ScreenBanners() {
  const problem = useScreenStartStore((start) => start.problem)
  const { noSound, lostSound, silentComputer } = useScreenWarningsStore()
  return (
    <div className="flex flex-col gap-3 has-[>:only-child:empty]:hidden">
      {problem && (
        <NotificationBanner
          intent="error"
          title={problem}
          onDismiss={() => useScreenStartStore.setState({ problem: null })}
        />
      )}
      {[noSound, lostSound, silentComputer].map(
        (warning) => warning && <NotificationBanner key={warning.title} {...warning} />,
      )}
      <LowDiskNotice />
    </div>
  )
}
