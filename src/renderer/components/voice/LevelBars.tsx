import { scaleLevelForDisplay } from '@renderer/lib/audio/level-scale'

const BAR_HEIGHTS = [30, 50, 80, 45, 90, 60, 100, 55, 75, 40, 55, 30]
const LIT_CLASSES = 'w-0.75 rounded-round bg-acc'
const UNLIT_CLASSES = 'w-0.75 rounded-round bg-line2'

/** `level` is an RMS from 0 to 1. */
export function LevelBars({ level, label }: { level: number; label: string }) {
  const litCount = Math.round(scaleLevelForDisplay(level) * BAR_HEIGHTS.length)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a <meter> is laid out again for each value, several times a second
    <span
      role="meter"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={BAR_HEIGHTS.length}
      aria-valuenow={litCount}
      className="inline-flex h-5 shrink-0 items-center gap-0.5"
    >
      {BAR_HEIGHTS.map((height, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change places
          key={index}
          className={index < litCount ? LIT_CLASSES : UNLIT_CLASSES}
          style={{ height: `${height}%` }}
        />
      ))}
    </span>
  )
}
