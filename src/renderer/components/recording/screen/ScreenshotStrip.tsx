/*
 * Lists the screenshots of the running recording as small pictures and opens one in a viewer on a
 * click. The list comes from the recording store, so a new screenshot appears without any action
 * here; only the id of the open one is local state.
 */
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { clockText } from '@shared/time/clock'
import { SECOND } from '@shared/time/durations'
import { useState } from 'react'
import { ScreenshotViewer } from '../shots/ScreenshotViewer'
import { ShotPicture } from '../shots/ShotPicture'
import { shotWords } from '../shots/words'
import { AutoShotsSwitch } from './AutoShotsSwitch'
import { screenTabWords } from './words'

/** The screenshots so far, the newest first. */
export function ScreenshotStrip({ sessionId }: { sessionId: string }) {
  const { t } = useT(screenTabWords)
  const shots = useT(shotWords)
  const screenshots = useScreenRecordingStore((recording) => recording.screenshots)
  // An id stays right when a new screenshot is put in front, where a position would then point to
  // another picture.
  const [openId, setOpenId] = useState<string | null>(null)
  // The list is a reversed copy, so the store's array keeps its order: a, b, c is shown as c, b,
  // a. The switch for automatic screenshots stays in reach even when there are none yet. The
  // viewer exists only while an id is set.
  return (
    <section aria-label={shots.t('shotList')}>
      <div className="flex flex-wrap items-center justify-between gap-x-4">
        <h2 className="font-strong">{t('screenOptionAutoShots')}</h2>
        <AutoShotsSwitch />
      </div>
      {screenshots.length === 0 && <p className="text-small text-tx3">{t('screenShotsNone')}</p>}
      <ul className="-m-1 flex gap-3 overflow-x-auto p-1 pt-2 empty:hidden">
        {screenshots.toReversed().map((screenshot) => (
          <li key={screenshot.id} className="w-36 shrink-0">
            <button type="button" className="block w-full text-start" onClick={() => setOpenId(screenshot.id)}>
              <span className="block aspect-video overflow-hidden rounded-control bg-muted inset-ring inset-ring-line">
                <ShotPicture isSmall screenshot={screenshot} className="size-full object-contain" />
              </span>
              <span aria-hidden className="text-note text-tx2 tabular-nums">
                {clockText(screenshot.timestamp / SECOND)}
              </span>
            </button>
          </li>
        ))}
      </ul>
      {openId && <ScreenshotViewer sessionId={sessionId} screenshotId={openId} onClose={() => setOpenId(null)} />}
    </section>
  )
}
