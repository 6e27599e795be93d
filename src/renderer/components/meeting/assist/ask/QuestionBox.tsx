/*
 * Takes the typed question and offers a menu of slash commands above the box. The text belongs to
 * the parent, while the box keeps just the state of the menu: whether it was dismissed and which
 * row is marked. From these and the text, each render works out the matching commands and the
 * active one. The active command decides whether the menu is open, what Enter does and which
 * option is announced. The focus stays in the textarea throughout.
 */
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Kbd } from '@renderer/components/ui/Kbd'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import {
  commandDescription,
  commandLabel,
  type SlashCommand,
  searchCommands,
} from '@renderer/meeting/ai/ask/slash-commands'
import type { AskPhase } from '@renderer/meeting/ai/ask/types'
import { ArrowUp, Sparkles, Square } from 'lucide-react'
import { type KeyboardEvent, type Ref, useId, useState } from 'react'
import { askBarWords } from './words'

interface QuestionBoxProps {
  ref: Ref<HTMLTextAreaElement>
  value: string
  placeholder: string
  phase: AskPhase
  /**
   * When false, a leading slash is ordinary text.
   */
  offersCommands: boolean
  isAnswering: boolean
  shortcutHint?: string
  onChange(value: string): void
  onSend(): void
  onCommand(command: SlashCommand): void
  onStop(): void
}

/**
 * The callbacks are gathered in "on", so they read as on.onSend and so forth.
 */
export function QuestionBox({
  ref,
  value,
  placeholder,
  phase,
  offersCommands,
  isAnswering,
  shortcutHint,
  ...on
}: QuestionBoxProps) {
  const { t } = useT(askBarWords)
  const menuId = useId()
  // The index counts arrow presses and may run below zero or past the end of the list. It is
  // brought into range where it is used.
  const [menu, setMenu] = useState({ isClosed: false, index: 0 })
  // The slash must be the very first character, and there is no menu while an answer is running or
  // after it was dismissed.
  const isCommand = offersCommands && value.startsWith('/') && !menu.isClosed && !isAnswering
  // The search gets the text without its slash: "/sum" looks for "sum".
  const commands = isCommand ? searchCommands(value.slice(1), phase) : []
  // Wraps round at both ends. With three commands, index 4 gives the second one, and -1 gives the
  // last, since at() counts negatives from the end. With no commands the remainder is NaN and the
  // result is undefined, which closes the menu.
  const active = commands.at(menu.index % commands.length)
  // Shared by Enter and the send button, so both run the marked command instead of sending its
  // typed letters as a question.
  const send = () => (active ? on.onCommand(active) : on.onSend())

  function handleKey(event: KeyboardEvent) {
    // During input method composition, Enter and the arrows belong to the composition, not to this
    // box.
    if (isComposing(event.nativeEvent)) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    // Without an active command the arrows fall through and move the caret as usual. Shift and
    // Enter together also fall through, to make a new line.
    if (active && step) setMenu({ ...menu, index: menu.index + step })
    else if (event.key === 'Enter' && !event.shiftKey) send()
    else return
    // Reached just for the keys handled above. Otherwise Enter would also break the line and an
    // arrow would also move the caret.
    event.preventDefault()
  }

  // Being open follows from the active command, so a dismissal has to be remembered in isClosed;
  // otherwise the next render would open the menu again.
  return (
    <Popover open={active !== undefined} onOpenChange={() => setMenu({ ...menu, isClosed: true })}>
      <PopoverAnchor className="flex items-end gap-2 rounded-row bg-fill p-2 ps-3.5 inset-ring-acctx has-[textarea:focus]:inset-ring-[1.5px]">
        <Sparkles className="mb-1.5 size-4 shrink-0 text-aitx" />
        <textarea
          ref={ref}
          rows={1}
          dir={value ? 'auto' : undefined}
          value={value}
          placeholder={placeholder}
          aria-label={t('meetingAskBox')}
          aria-autocomplete="list"
          aria-controls={active && menuId}
          aria-activedescendant={active && optionId(menuId, active)}
          className="field-sizing-content max-h-28 min-w-0 flex-1 resize-none bg-transparent py-1 text-ui outline-hidden placeholder:truncate placeholder:text-tx2"
          onKeyDown={handleKey}
          onChange={({ target }) => {
            // Each edit offers the menu again and marks the first match, because the old index
            // belonged to another list.
            setMenu({ isClosed: false, index: 0 })
            on.onChange(target.value)
          }}
        />
        {shortcutHint && !value && <Kbd className="self-center text-tx2">{shortcutHint}</Kbd>}
        <IconButton
          size="sm"
          variant={isAnswering || value.trim() ? 'ai' : 'ghost'}
          label={t(isAnswering ? 'meetingAskStop' : 'meetingAskSend')}
          onClick={isAnswering ? on.onStop : send}
        >
          {isAnswering ? <Square className="size-3 fill-current" /> : <ArrowUp className="size-4" />}
        </IconButton>
      </PopoverAnchor>
      <SlashCommandMenu id={menuId} commands={commands} active={active} onSelect={on.onCommand} />
    </Popover>
  )
}

interface SlashCommandMenuProps {
  id: string
  commands: SlashCommand[]
  active: SlashCommand | undefined
  onSelect(command: SlashCommand): void
}

/**
 * Used for the option's id and for aria-activedescendant. The two must agree, or the marked row is
 * not announced.
 */
function optionId(menuId: string, { name }: SlashCommand): string {
  return `${menuId}-${name}`
}

/** The focus stays in the question box, which also takes the keys. */
function SlashCommandMenu({ id, commands, active, onSelect }: SlashCommandMenuProps) {
  const { t } = useT(askBarWords)
  // Stops the popover from moving the focus when it opens or closes, and a mouse press from taking
  // it. The click still arrives.
  const keepFocus = (event: { preventDefault(): void }) => event.preventDefault()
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
