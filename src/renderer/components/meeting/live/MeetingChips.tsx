import { Badge } from '@renderer/components/ui/Badge'
import { Tooltip, TooltipContent, TooltipTrigger } from '@renderer/components/ui/Tooltip'
import { cleanDeviceLabel } from '@renderer/lib/audio/devices/labels'
import { classifyHearingInput } from '@renderer/lib/audio/microphone/hearing-input'
import { useT } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Cloud, Ear, Laptop, type LucideIcon, Mic } from 'lucide-react'
import { meetingChipWords } from './chip-words'

/** Which microphone the meeting records. */
export function MeetingMicChip() {
  const { t } = useT(meetingChipWords)
  const label = useMeetingStore((meeting) => meeting.micDeviceLabel)
  if (!label) return null
  return (
    <Chip
      icon={classifyHearingInput(label) ? Ear : Mic}
      text={t('meetingMicChip', { name: cleanDeviceLabel(label) })}
      tooltip={`${label}\n${t('meetingMicChipHint')}`}
    />
  )
}

/** Where the meeting is transcribed. */
export function MeetingEngineChip() {
  const { t } = useT(meetingChipWords)
  return useMeetingStore((meeting) => meeting.isOfflineMode) ? (
    <Chip icon={Laptop} text={t('txChatModelLocal')} tooltip={t('meetingEngineLocalTooltip')} variant="success" />
  ) : (
    <Chip icon={Cloud} text={t('meetingControlsEngineCloud')} tooltip={t('meetingEngineCloudTooltip')} />
  )
}

interface ChipProps {
  icon: LucideIcon
  text: string
  tooltip: string
  variant?: 'secondary' | 'success'
}

function Chip({ icon: Icon, text, tooltip, variant = 'secondary' }: ChipProps) {
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Badge variant={variant} tabIndex={0} className="max-w-56">
          <Icon aria-hidden className="size-3.5 shrink-0" />
          <span className="truncate">{text}</span>
        </Badge>
      </TooltipTrigger>
      <TooltipContent className="whitespace-pre-line">{tooltip}</TooltipContent>
    </Tooltip>
  )
}
