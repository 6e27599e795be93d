import { LevelBars } from '@renderer/components/voice/LevelBars'
import type { LucideIcon } from 'lucide-react'

interface LiveLevelMeterProps {
  /** An RMS from 0 to 1. */
  level: number
  label: string
  icon: LucideIcon
}

export function LiveLevelMeter({ level, label, icon: Icon }: LiveLevelMeterProps) {
  return (
    <span title={label} className="relative flex items-center gap-2 @max-xl:gap-1 text-tx3">
      <Icon aria-hidden />
      <LevelBars level={level} label={label} />
    </span>
  )
}
