/** The rows of a settings card. They take ready texts, and none reads or writes a setting. */
import { Segment, SegmentedControl } from '@renderer/components/ui/SegmentedControl'
import { Select, SelectContent, SelectItem, SelectTrigger } from '@renderer/components/ui/Select'
import { Switch } from '@renderer/components/ui/Switch'
import type { ComponentProps, ReactNode } from 'react'

interface RowTexts {
  label: string
  description?: ReactNode
}

interface ChoiceProps<Value extends string> extends RowTexts {
  id: string
  value: Value
  options: readonly { value: Value; label: string }[]
  onChange(value: Value): void
}

/** Rows with a hairline between them. */
export function SettingsRows({ children }: { children: ReactNode }) {
  return <div className="-my-3.5 divide-y *:py-3.5">{children}</div>
}

/** A control that is too wide to stand beside its label moves under it. */
export function SettingsRow({
  label,
  description,
  htmlFor,
  children,
}: RowTexts & { htmlFor?: string; children: ReactNode }) {
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
      <div className="min-w-0 flex-1 basis-48">
        <label htmlFor={htmlFor} className="font-label">
          {label}
        </label>
        {description && <p className="text-pretty text-small text-tx2">{description}</p>}
      </div>
      {children}
    </div>
  )
}

export function DesktopToggle({
  id,
  checked,
  onChange,
  ...texts
}: RowTexts & { id: string; checked: boolean; onChange(checked: boolean): void }) {
  return (
    <SettingsRow {...texts} htmlFor={`dt-${id}`}>
      <Switch id={`dt-${id}`} checked={checked} onCheckedChange={onChange} />
    </SettingsRow>
  )
}

export function DesktopSelect<Value extends string>({
  id,
  value,
  options,
  disabled,
  open,
  onOpenChange,
  onChange,
  ...texts
}: ChoiceProps<Value> & Pick<ComponentProps<typeof Select>, 'disabled' | 'open' | 'onOpenChange'>) {
  return (
    <SettingsRow {...texts} htmlFor={`ds-${id}`}>
      <Select
        value={value}
        disabled={disabled}
        open={open}
        onOpenChange={onOpenChange}
        onValueChange={(chosen) => onChange(chosen as Value)}
      >
        <SelectTrigger id={`ds-${id}`} className="w-auto min-w-52 max-w-full" />
        <SelectContent align="end">
          {options.map((option) => (
            <SelectItem key={option.value} value={option.value}>
              {option.label}
            </SelectItem>
          ))}
        </SelectContent>
      </Select>
    </SettingsRow>
  )
}

/** A slider. `shown` is the value in words. */
export function DesktopRange({
  id,
  shown,
  onChange,
  label,
  description,
  ...range
}: RowTexts & {
  id: string
  value: number
  min: number
  max: number
  step: number
  shown: string
  onChange(value: number): void
}) {
  return (
    <SettingsRow label={label} description={description} htmlFor={`dr-${id}`}>
      <div className="flex w-52 max-w-full items-center gap-3">
        <input
          type="range"
          id={`dr-${id}`}
          aria-valuetext={shown}
          className="min-w-0 flex-1 accent-tx2"
          onChange={({ target }) => onChange(target.valueAsNumber)}
          {...range}
        />
        <output htmlFor={`dr-${id}`} className="min-w-12 text-end text-small text-tx2 tabular-nums">
          {shown}
        </output>
      </div>
    </SettingsRow>
  )
}

export function DesktopSegments<Value extends string>({ id, value, options, onChange, ...texts }: ChoiceProps<Value>) {
  return (
    <SettingsRow {...texts}>
      <SegmentedControl data-segment={id} aria-label={texts.label} value={value} onValueChange={onChange}>
        {options.map((option) => (
          // Choosing what only shows as a default makes it the person's own choice.
          <Segment key={option.value} value={option.value} onClick={() => option.value === value && onChange(value)}>
            {option.label}
          </Segment>
        ))}
      </SegmentedControl>
    </SettingsRow>
  )
}
