import { Check, Minus } from 'lucide-react'
import { Checkbox as Primitive } from 'radix-ui'
import type { ComponentProps, KeyboardEvent } from 'react'
import { cn } from './cn'

/** `checked="indeterminate"` shows it part-ticked. */
export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      className={cn(
        'peer relative inline-grid size-4.5 shrink-0 place-items-center rounded-[5px] bg-acc text-onacc transition-colors',
        'data-[state=unchecked]:inset-ring-[1.5px] data-[state=unchecked]:inset-ring-tx3 data-[state=unchecked]:bg-transparent',
        'after:absolute after:-inset-1.75 disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
      onKeyDown={submitFormOnEnter}
      {...props}
    >
      <Primitive.Indicator className="group/box">
        <Check className="size-3 stroke-[3.2] group-data-[state=indeterminate]/box:hidden" />
        <Minus className="size-3 stroke-[3.2] group-data-[state=checked]/box:hidden" />
      </Primitive.Indicator>
    </Primitive.Root>
  )
}

/** As a native checkbox does. This one is a button, which would swallow the key. */
function submitFormOnEnter({ key, currentTarget }: KeyboardEvent<HTMLButtonElement>): void {
  if (key === 'Enter') currentTarget.form?.querySelector<HTMLElement>('[type=submit]')?.click()
}
