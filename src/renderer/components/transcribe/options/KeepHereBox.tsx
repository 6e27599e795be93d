import { OptOutConfirmationModal } from '@renderer/components/local-mode/OptOutConfirmationModal'
import { Checkbox } from '@renderer/components/ui/Checkbox'
import { useT } from '@renderer/lib/i18n'
import { useOfflineOptOutStore } from '@renderer/lib/local-mode/opt-out'
import { useId, useState } from 'react'
import { importWords } from '../words'

interface KeepHereBoxProps {
  checked: boolean
  /** The person's default keeps every recording here. */
  isAlways: boolean
  onChange(checked: boolean): void
}

export function KeepHereBox({ checked, isAlways, onChange }: KeepHereBoxProps) {
  const { t } = useT(importWords)
  const id = useId()
  const isConfirmed = useOfflineOptOutStore((optOut) => optOut.confirmedThisSession)
  const [isAsking, setAsking] = useState(false)
  return (
    <div className="flex gap-2.5">
      <Checkbox
        id={id}
        className="mt-px"
        checked={checked || isAlways}
        disabled={isAlways}
        onCheckedChange={() => (checked || isConfirmed ? onChange(!checked) : setAsking(true))}
      />
      <div>
        <label htmlFor={id}>{t('importKeepHere')}</label>
        {isAlways && <p className="text-small text-tx2">{t('importKeepHereAlways')}</p>}
      </div>
      <OptOutConfirmationModal open={isAsking} onOpenChange={setAsking} onConfirm={() => onChange(true)} />
    </div>
  )
}
