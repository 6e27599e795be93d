import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { ToggleLabel } from '@renderer/components/ui/ToggleLabel'
import { LevelBars } from '@renderer/components/voice/LevelBars'
import { saveMeetingMicPref } from '@renderer/lib/audio/devices/choice'
import { type AudioInputDevice, DEFAULT_DEVICE_ID } from '@renderer/lib/audio/devices/inputs'
import { cleanDeviceLabel, distinctDeviceNames } from '@renderer/lib/audio/devices/labels'
import { useMicChoice } from '@renderer/lib/audio/devices/use-mic-choice'
import { useT } from '@renderer/lib/i18n'
import { useWindowEvent } from '@renderer/lib/use-window-event'
import { useState } from 'react'
import { StatusLine } from './StatusLine'
import { MIC_TEST_STARTED_EVENT } from './use-mic-record-test'
import { useMicTestLevel } from './use-mic-test-level'
import { microphoneWords } from './words'

interface MeetingMicPickerProps {
  className?: string
  showLevelMeter?: boolean
}

export function MeetingMicPicker({ className, showLevelMeter = false }: MeetingMicPickerProps) {
  const { t } = useT(microphoneWords)
  const { choice, devices, deviceId, missing } = useMicChoice()
  const [isChecking, setIsChecking] = useState(false)
  useWindowEvent(MIC_TEST_STARTED_EVENT, () => setIsChecking(false))

  // Until the devices are listed, the remembered one stands for them.
  const options = devices.length === 0 && choice ? [choice] : devices
  const names = optionNames(options, (number) => t('micPickerUnnamed', { number }))
  const missingName = cleanDeviceLabel(choice?.label ?? '')

  return (
    <div className={cn('grid min-w-0 grid-cols-1 gap-2', className)}>
      <div className="flex flex-wrap gap-2">
        <Select
          // With no value, choosing the system default counts as a change, and forgets the missing microphone.
          value={missing ? '' : (deviceId ?? DEFAULT_DEVICE_ID)}
          onValueChange={(id) => saveMeetingMicPref(options.find((device) => device.deviceId === id) ?? null)}
        >
          <SelectTrigger
            aria-label={t('micPickerLabel')}
            placeholder={t('micPickerDefault')}
            className="min-w-0 flex-1 basis-48"
          />
          <SelectContent>
            <SelectItem value={DEFAULT_DEVICE_ID}>{t('micPickerDefault')}</SelectItem>
            {options.map((device, index) => (
              <SelectItem key={device.deviceId} value={device.deviceId}>
                <bdi>{names[index]}</bdi>
              </SelectItem>
            ))}
          </SelectContent>
        </Select>
        {showLevelMeter && (
          <Button onClick={() => setIsChecking(!isChecking)}>
            <ToggleLabel isOn={isChecking} whenOff={t('micLevelCheck')} whenOn={t('micLevelStop')} />
          </Button>
        )}
      </div>
      {missing && (
        <StatusLine tone="warn">
          {missingName ? t('micPickerMissing', { name: missingName }) : t('micPickerMissingUnnamed')}
        </StatusLine>
      )}
      {isChecking && <LevelCheck deviceId={deviceId} />}
    </div>
  )
}

function LevelCheck({ deviceId }: { deviceId?: string }) {
  const { t } = useT(microphoneWords)
  const { level, failed } = useMicTestLevel(true, deviceId)
  if (failed) {
    return (
      <div role="alert">
        <StatusLine tone="warn">{t('micLevelFailed')}</StatusLine>
      </div>
    )
  }
  return (
    <p className="flex items-center gap-3 text-small text-tx2">
      <LevelBars level={level} label={t('micLevelLabel')} />
      {t('micLevelHint')}
    </p>
  )
}

/** A device without a label is named by its position, from 1. */
function optionNames(devices: readonly AudioInputDevice[], nameUnnamed: (position: number) => string): string[] {
  return distinctDeviceNames(devices.map(({ label }) => label)).map((name, index) => name || nameUnnamed(index + 1))
}
