/*
 * Shows the source chosen for the recording, or an invitation to choose one. It reads the source
 * from the recording store and hands each click to onChange, so the picker and its open state stay
 * with the parent.
 */
import { isWindowSource, SourcePicture } from '@renderer/components/screen-source/SourcePicture'
import { Button } from '@renderer/components/ui/Button'
import { useT } from '@renderer/lib/i18n'
import { useScreenRecordingStore } from '@renderer/lib/recording/screen-recording-store'
import { AppWindow } from 'lucide-react'
import { screenTabWords } from './words'

/** What will be recorded, in a picture and in words. */
export function StartSource({ onChange }: { onChange(): void }) {
  const { t } = useT(screenTabWords)
  const source = useScreenRecordingStore((recording) => recording.selectedSource)
  // With nothing chosen there is nothing to show beside a button, so the whole card becomes one.
  // It has type "button" so that it would not submit a form around it.
  if (!source) {
    return (
      <button
        type="button"
        onClick={onChange}
        className="flex w-full flex-col items-center gap-1 rounded-card border border-line2 border-dashed px-6 py-9 text-center transition hover:border-tx3 hover:bg-hover"
      >
        <AppWindow className="mb-2 size-5.5 text-tx2" />
        <span className="font-strong text-head">{t('screenSourceNone')}</span>
        <span className="text-tx2">{t('screenSourceNoneHint')}</span>
      </button>
    )
  }
  // The small line tells a window from a screen. The name is cut after two lines, with the full
  // text in the title attribute, and bdi keeps its writing direction to itself.
  return (
    <div className="flex items-center gap-4">
      <SourcePicture source={source} className="w-56 shrink-0 inset-ring inset-ring-line @max-md:w-32" />
      <div className="min-w-0 flex-1">
        <p className="text-small text-tx2">{t(isWindowSource(source) ? 'screenSourceWindow' : 'screenSourceScreen')}</p>
        <p className="wrap-anywhere line-clamp-2 font-strong text-head" title={source.name}>
          <bdi>{source.name}</bdi>
        </p>
        <Button size="sm" className="mt-2.5" onClick={onChange}>
          {t('screenSourceChange')}
        </Button>
      </div>
    </div>
  )
}
