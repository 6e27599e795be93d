import { cn } from '@renderer/components/ui/cn'
import { Switch } from '@renderer/components/ui/Switch'
import { useId } from 'react'

interface ToggleOptionProps {
  label: string
  /** Says why, when it is disabled. */
  description: string
  checked: boolean
  onChange(): void
  disabled?: boolean
}

export function ToggleOption({ label, description, checked, onChange, disabled }: ToggleOptionProps) {
  const descriptionId = useId()
  return (
    <div className="flex items-center justify-between gap-4">
      <div>
        <p className={cn('font-label', disabled && 'text-tx2')}>{label}</p>
        <p id={descriptionId} className="text-small text-tx2">
          {description}
        </p>
      </div>
      <Switch
        aria-label={label}
        aria-describedby={descriptionId}
        checked={checked}
        disabled={disabled}
        onCheckedChange={onChange}
      />
    </div>
  )
}
