import { Switch } from '@renderer/components/ui/Switch'
import { useId } from 'react'

interface SwitchLineProps {
  label: string
  checked: boolean
  onChange(checked: boolean): void
}

export function SwitchLine({ label, checked, onChange }: SwitchLineProps) {
  const id = useId()
  return (
    <div className="flex items-center gap-3 py-2">
      <Switch id={id} checked={checked} onCheckedChange={onChange} />
      <label htmlFor={id} className="text-small text-tx2">
        {label}
      </label>
    </div>
  )
}
