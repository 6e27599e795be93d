import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { listPrompts, useExpandPrompt, usePrompts } from '@renderer/lib/ai/prompts'
import { useT } from '@renderer/lib/i18n'
import { isComposing, isEnter } from '@renderer/lib/keys'
import type { Prompt } from '@shared/cloud/prompts'
import { type ComponentProps, type KeyboardEvent, useId, useRef, useState } from 'react'
import { promptWords } from './words'

const MOST_OFFERED = 8

interface PromptEnabledTextareaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'onChange'> {
  value: string
  onChange(value: string): void
  /** Gets the message that "/name words" makes. Any other Enter goes to `onKeyDown`. A button uses `useExpandPrompt`. */
  onExpandAndSend?(message: string): void
}

/** A text box in which "/" offers the saved prompts. */
export function PromptEnabledTextarea({
  value,
  onChange,
  onExpandAndSend,
  onKeyDown,
  ...props
}: PromptEnabledTextareaProps) {
  const { data: prompts = [] } = usePrompts({ enabled: value.startsWith('/') })
  const expand = useExpandPrompt(value)
  const listId = useId()
  const box = useRef<HTMLTextAreaElement>(null)
  /** What follows the slash; null while no command is being typed. */
  const [search, setSearch] = useState<string | null>(null)
  const [highlighted, setHighlighted] = useState(0)
  const offered = search === null ? [] : promptsFor(prompts, search)
  // With nothing to choose, the keys are the text box's own.
  const isOpen = offered.length > 0

  function change(text: string, caret: number) {
    setSearch(commandBefore(text, caret))
    setHighlighted(0)
    onChange(text)
  }

  function choose(prompt: Prompt) {
    setSearch(null)
    onChange(`/${prompt.name} ${value.replace(/^\S*\s*/, '')}`)
    requestAnimationFrame(() => {
      box.current?.focus()
      box.current?.setSelectionRange(box.current.value.length, box.current.value.length)
    })
  }

  function handleKey(event: KeyboardEvent<HTMLTextAreaElement>) {
    if (isComposing(event.nativeEvent)) return
    const prompt = offered[highlighted]
    const ownKeys: Record<string, () => void> = {
      ArrowDown: () => setHighlighted(Math.min(highlighted + 1, offered.length - 1)),
      ArrowUp: () => setHighlighted(Math.max(highlighted - 1, 0)),
      Escape: () => setSearch(null),
      ...(prompt && { Enter: () => choose(prompt), Tab: () => choose(prompt) }),
    }
    const act = isOpen && !event.shiftKey && ownKeys[event.key]
    const message = !act && onExpandAndSend && !event.shiftKey && isEnter(event.nativeEvent) && expand()
    if (!act && !message) return onKeyDown?.(event)
    event.preventDefault()
    event.stopPropagation()
    if (act) act()
    else if (message) {
      setSearch(null)
      onChange('')
      onExpandAndSend?.(message)
    }
  }

  return (
    <Popover open={isOpen} onOpenChange={(open) => !open && setSearch(null)}>
      <PopoverAnchor asChild>
        <textarea
          {...props}
          ref={box}
          value={value}
          {...(isOpen && {
            role: 'combobox',
            'aria-expanded': true,
            'aria-controls': listId,
            'aria-activedescendant': promptOptionId(listId, highlighted),
          })}
          onChange={({ target }) => change(target.value, target.selectionStart)}
          onKeyDown={handleKey}
        />
      </PopoverAnchor>
      <PromptAutocomplete listId={listId} prompts={offered} highlighted={highlighted} onSelect={choose} />
    </Popover>
  )
}

interface PromptAutocompleteProps {
  listId: string
  prompts: readonly Prompt[]
  highlighted: number
  onSelect(prompt: Prompt): void
}

/** The focus stays in the text box, which names the highlighted option. */
function PromptAutocomplete({ listId, prompts, highlighted, onSelect }: PromptAutocompleteProps) {
  const { t } = useT(promptWords)
  return (
    <PopoverContent
      align="start"
      onOpenAutoFocus={(event) => event.preventDefault()}
      className="max-h-80 w-(--radix-popper-anchor-width) min-w-75 overflow-y-auto p-1.5"
    >
      <div id={listId} role="listbox" aria-label={t('promptMenuLabel')} tabIndex={-1}>
        {prompts.map((prompt, index) => (
          <button
            key={prompt.id}
            id={promptOptionId(listId, index)}
            type="button"
            role="option"
            tabIndex={-1}
            aria-selected={index === highlighted}
            // Before a click the box would lose the focus.
            onMouseDown={(event) => {
              event.preventDefault()
              onSelect(prompt)
            }}
            className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover aria-selected:bg-here')}
          >
            <bdi className="min-w-0 flex-1 truncate">{prompt.displayName}</bdi>
            <span dir="ltr" className="shrink-0 text-small text-tx3">
              /{prompt.name}
            </span>
          </button>
        ))}
      </div>
    </PopoverContent>
  )
}

function promptOptionId(listId: string, index: number): string {
  return `${listId}-option-${index}`
}

/** What follows a slash at the very start, as long as it is one word. */
function commandBefore(text: string, caret: number): string | null {
  return /^\/([^ \u3000\n]*)$/.exec(text.slice(0, caret))?.[1] ?? null
}

/** Prompts whose command begins with the search come first. */
function promptsFor(prompts: readonly Prompt[], search: string): Prompt[] {
  const found = listPrompts(prompts, search, false)
  const beginsSo = ({ name }: Prompt) => name.startsWith(search.toLowerCase())
  return [...found.filter(beginsSo), ...found.filter((prompt) => !beginsSo(prompt))].slice(0, MOST_OFFERED)
}
