import { Check, Minus } from 'lucide-react'
import type { ComponentProps, KeyboardEvent } from 'react'
import { cn } from './cn'

interface CheckboxProps extends ComponentProps<'button'> {
  /** `indeterminate` shows it part-ticked. */
  checked: boolean | 'indeterminate'
  onCheckedChange?(isOn: boolean): void
}

/** Has no state of its own: a list draws one in each row, and would draw each row twice. */
export function Checkbox({ checked, onCheckedChange, onClick, className, ...props }: CheckboxProps) {
  const isMixed = checked === 'indeterminate'
  const Mark = isMixed ? Minus : Check
  return (
    // biome-ignore lint/a11y/useSemanticElements: a native box can't be drawn with a mark of ours
    <button
      type="button"
      role="checkbox"
      aria-checked={isMixed ? 'mixed' : checked}
      className={cn(
        'peer relative inline-grid size-4.5 shrink-0 place-items-center rounded-[5px] transition-colors',
        checked ? 'bg-acc text-onacc' : 'inset-ring-[1.5px] inset-ring-tx3',
        'after:absolute after:-inset-1.75 disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
      onKeyDown={submitFormOnEnter}
      onClick={(event) => {
        onClick?.(event)
        if (!event.defaultPrevented) onCheckedChange?.(checked !== true)
      }}
      {...props}
    >
      {checked && <Mark className="size-3 stroke-[3.2]" />}
    </button>
  )
}

/** As in a native checkbox, where Enter ticks nothing. */
function submitFormOnEnter(event: KeyboardEvent<HTMLButtonElement>): void {
  if (event.key !== 'Enter') return
  event.preventDefault()
  event.currentTarget.form?.querySelector<HTMLElement>('[type=submit]')?.click()
}
