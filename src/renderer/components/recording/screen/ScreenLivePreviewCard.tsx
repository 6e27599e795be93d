/*
 * Shows the live transcript of a screen recording, or a short line on why there is none yet. The
 * engine choice and the desktop setting decide whether anything shows at all, then the preview's
 * status and its pace decide what.
 */
import { PreviewNotice } from '@renderer/components/meeting/live/PreviewNotice'
import { Card } from '@renderer/components/ui/Card'
import { useT } from '@renderer/lib/i18n'
import { useLivePreviewPace } from '@renderer/lib/live/device/preview-pace'
import { useScreenLivePreview } from '@renderer/lib/screen/preview/live-preview'
import { readLivePreviewMode } from '@renderer/lib/screen/preview/start-decision'
import { useDesktopSettingsStore } from '@renderer/lib/settings'
import { LivePreviewLines } from './LivePreviewLines'
import { useScreenEngine } from './ScreenEngineChoice'
import { screenTabWords } from './words'

/** What is being said, when this computer will transcribe the recording. */
export function ScreenLivePreviewCard() {
  const { t } = useT(screenTabWords)
  const { engine } = useScreenEngine()
  const isOff = useDesktopSettingsStore(({ values }) => readLivePreviewMode(values) === 'off')
  const status = useScreenLivePreview((preview) => preview.status)
  const isAside = useLivePreviewPace((pace) => pace.steppedAside)
  // Comes before the status texts, so a cloud engine or a preview that is switched off leaves no
  // "unavailable" line behind.
  if (engine === 'cloud' || isOff || status === 'off') return null
  // 'starting' gets its own text. Whatever else is neither 'off' nor 'live' reads as unavailable.
  if (status !== 'live') {
    return (
      <p role="status" className="text-small text-tx2">
        {t(status === 'starting' ? 'screenLiveStarting' : 'screenLiveUnavailable')}
      </p>
    )
  }
  // The status stays 'live' while the preview has stepped aside, so the notice takes the place of
  // the lines inside the same card.
  return (
    <Card className="flex flex-col gap-2">
      {isAside ? <PreviewNotice body={t('screenLiveAside')} /> : <LivePreviewLines />}
    </Card>
  )
}
