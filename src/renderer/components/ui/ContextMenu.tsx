import { useState } from 'react'
import { createPortal, flushSync } from 'react-dom'
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from './DropdownMenu'
import { type ContextMenuItem, useMenuItems } from './menu-items'

interface ContextMenuProps {
  x: number
  y: number
  /** For screen readers. */
  label: string
  items: ContextMenuItem[]
  /** Called before the chosen item's action. It says where the focus goes. */
  onClose: () => void
}

/** A menu at the place of a right-click. */
export function ContextMenu({ x, y, label, items, onClose }: ContextMenuProps) {
  const [isOpen, setOpen] = useState(true)
  const { drawItems, onCloseAutoFocus } = useMenuItems()
  return (
    <DropdownMenu open={isOpen} onOpenChange={setOpen}>
      {createPortal(
        <DropdownMenuTrigger aria-label={label} tabIndex={-1} className="fixed size-0" style={{ left: x, top: y }} />,
        document.body,
      )}
      <DropdownMenuContent
        align="start"
        onCloseAutoFocus={(event) => {
          event.preventDefault()
          if (isOpen) return
          // At once: the next right-click would otherwise move this menu, which opens no more.
          flushSync(onClose)
          onCloseAutoFocus(event)
        }}
      >
        {drawItems(items)}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
