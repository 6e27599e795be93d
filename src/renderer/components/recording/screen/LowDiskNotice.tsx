import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { readDiskSpace } from '@renderer/lib/screen/session/disk-space'
import { HardDrive } from 'lucide-react'
import { useEffect } from 'react'
import { screenTabWords } from './words'

export function LowDiskNotice() {
  const { t, number } = useT(screenTabWords)
  const isLow = useScreenRecordingStore((recording) => recording.diskSpaceLow)
  const freeGB = useScreenRecordingStore((recording) => recording.diskSpaceFreeGB)
  useEffect(() => void readDiskSpace(), [])
  return (
    <div role="status" className="empty:hidden">
      {isLow && (
        <p className="flex gap-2 text-small">
          <HardDrive className="mt-0.5 size-3.5 shrink-0 text-warn" />
          {t('screenRecLowDisk', { free: number(freeGB ?? 0) })}
        </p>
      )}
    </div>
  )
}
