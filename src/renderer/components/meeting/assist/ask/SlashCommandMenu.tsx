/*
 * Draws the list of slash commands as a listbox in a popover. The caller decides which commands
 * are listed and which is active, and the list reports a clicked one through onSelect. It holds no
 * state and takes no focus: options are found by id from the field that keeps the focus.
 */
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { PopoverContent } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import { commandDescription, commandLabel, type SlashCommand } from '@renderer/meeting/ai/ask/slash-commands'
import { askBarWords } from './words'

interface SlashCommandMenuProps {
  id: string
  commands: SlashCommand[]
  /**
   * Must be the same object as in commands, since the marked row is found by identity.
   */
  active: SlashCommand | undefined
  onSelect(command: SlashCommand): void
}

/**
 * The name is what tells options apart, so it must be unique within a list. The menu id keeps two
 * menus on one page apart.
 */
export function optionId(menuId: string, { name }: SlashCommand): string {
  return `${menuId}-${name}`
}

/** The focus stays in the question box, which also takes the keys. */
export function SlashCommandMenu({ id, commands, active, onSelect }: SlashCommandMenuProps) {
  const { t } = useT(askBarWords)
  // One handler for three events: opening and closing would otherwise move the focus, and so would
  // pressing the mouse on a row.
  const keepFocus = (event: { preventDefault(): void }) => event.preventDefault()
  // The active row scrolls into view when the marking moves, and by no more than needed, so a row
  // already visible stays put. Rows are left out of the tab order.
  return (
    <PopoverContent
      id={id}
      role="listbox"
      aria-label={t('meetingAskCommands')}
      side="top"
      align="start"
      className="w-(--radix-popper-anchor-width) max-w-110 p-1.5"
      onOpenAutoFocus={keepFocus}
      onCloseAutoFocus={keepFocus}
      onMouseDown={keepFocus}
    >
      {commands.map((command) => (
        <button
          key={command.name}
          id={optionId(id, command)}
          ref={command === active ? (row) => row?.scrollIntoView({ block: 'nearest' }) : undefined}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={command === active}
          className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover aria-selected:bg-here')}
          onClick={() => onSelect(command)}
        >
          <span className="min-w-0 flex-1">
            <span className="block font-label">{commandLabel(command)}</span>
            <span className="block text-note text-tx2">{commandDescription(command)}</span>
          </span>
          <bdi dir="ltr" className="text-note text-tx2">
            /{command.name}
          </bdi>
        </button>
      ))}
    </PopoverContent>
  )
}
