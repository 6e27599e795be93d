import { cleanDeviceLabel } from '@renderer/lib/audio/devices/labels'
import { classifyHearingInput } from '@renderer/lib/audio/microphone/hearing-input'
import { slot, useT, withNodes } from '@renderer/lib/i18n'
import { useMeetingStore } from '@renderer/meeting/state/meeting-store'
import { Cloud, Ear, Laptop, Mic } from 'lucide-react'
import { Chip } from './Chip'
import { meetingChipWords } from './chip-words'

/** What the browser calls the system's choice until it knows the device. */
const UNKNOWN_DEVICE = 'Default'

/** Which microphone the meeting records. */
export function MeetingMicChip() {
  const { t } = useT(meetingChipWords)
  const label = useMeetingStore((meeting) => meeting.micDeviceLabel)
  if (!label || label === UNKNOWN_DEVICE) return null
  return (
    <Chip
      icon={classifyHearingInput(label) ? Ear : Mic}
      text={
        // The name is cut at its own end, also where the sentence runs from right to left.
        <span className="flex whitespace-pre">
          {withNodes(t('meetingMicChip', { name: slot('name') }), {
            name: <bdi className="truncate">{cleanDeviceLabel(label)}</bdi>,
          })}
        </span>
      }
      tooltip={`${label}\n${t('meetingMicChipHint')}`}
      className="max-w-56"
    />
  )
}

/** Where the meeting is transcribed. */
export function MeetingEngineChip() {
  const { t } = useT(meetingChipWords)
  return useMeetingStore((meeting) => meeting.isOfflineMode) ? (
    <Chip
      icon={Laptop}
      text={t('txChatModelLocal')}
      tooltip={t('meetingEngineLocalTooltip')}
      className="shrink-0 bg-ct-emerald text-ok"
    />
  ) : (
    <Chip
      icon={Cloud}
      text={t('meetingControlsEngineCloud')}
      tooltip={t('meetingEngineCloudTooltip')}
      className="shrink-0"
    />
  )
}
