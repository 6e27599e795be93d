import type { LucideIcon } from 'lucide-react'
import { useRef } from 'react'
import { DropdownMenuItem, DropdownMenuShortcut } from './DropdownMenu'

export interface ContextMenuItem {
  label: string
  icon?: LucideIcon
  shortcut?: string
  disabled?: boolean
  onClick: () => unknown
}

/** An open menu holds the focus, and these actions move it. So the chosen one runs when the menu has closed. */
export function useMenuItems() {
  const chosen = useRef<ContextMenuItem | null>(null)
  return {
    drawItems: (items: ContextMenuItem[]) =>
      items.map((item) => (
        <DropdownMenuItem
          key={item.label}
          disabled={item.disabled}
          onSelect={() => {
            chosen.current = item
          }}
        >
          {item.icon && <item.icon />}
          {item.label}
          {item.shortcut && <DropdownMenuShortcut>{item.shortcut}</DropdownMenuShortcut>}
        </DropdownMenuItem>
      )),
    onCloseAutoFocus(event: Event) {
      if (!chosen.current) return
      event.preventDefault()
      chosen.current.onClick()
      chosen.current = null
    },
  }
}
