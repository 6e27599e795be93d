import { desktop, logFailure } from '@renderer/lib/desktop'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import type { Unsubscribe } from '@shared/events'
import { type Milliseconds, SECOND } from '@shared/time/durations'

const READ_EVERY_MS: Milliseconds = 30 * SECOND
/** Enough to finish the file, and for the rest of the computer to go on. */
const STOP_BELOW_BYTES = 200 * 2 ** 20

export async function readDiskSpace(): Promise<{ freeBytes: number } | null> {
  const space = await desktop.recorder.getDiskSpace().catch(logFailure('[LowDiskNotice] disk space read failed:'))
  if (space) useScreenRecordingStore.getState().setDiskSpace(space.freeGB, space.low)
  return space
}

/** A recording that fills the disk would be cut off in the middle of a write. */
export function watchDiskSpace({ onLow, onFull }: { onLow(freeGB: number): void; onFull(): void }): Unsubscribe {
  let wasLow = useScreenRecordingStore.getState().diskSpaceLow
  const timer = setInterval(async () => {
    const space = await readDiskSpace()
    const { diskSpaceLow, diskSpaceFreeGB } = useScreenRecordingStore.getState()
    // Below zero it could not be read, which says nothing of the disk.
    if (space && space.freeBytes >= 0 && space.freeBytes < STOP_BELOW_BYTES) onFull()
    else if (diskSpaceLow && !wasLow) onLow(diskSpaceFreeGB ?? 0)
    wasLow = diskSpaceLow
  }, READ_EVERY_MS)
  return () => clearInterval(timer)
}
