import type { PromptRecord } from '@bridge/namespaces/prompt-cache'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { ENTRY_CLASSES } from '@renderer/components/ui/floating'
import { IconButton } from '@renderer/components/ui/IconButton'
import { Popover, PopoverAnchor, PopoverContent } from '@renderer/components/ui/Popover'
import { fillPrompt, listPrompts, slashCommand } from '@renderer/lib/ai/ask-model'
import { desktop, logFailure } from '@renderer/lib/desktop'
import { useT } from '@renderer/lib/i18n'
import { isComposing } from '@renderer/lib/keys'
import { getCurrentUserId } from '@renderer/lib/session/current-user'
import { useQuery } from '@tanstack/react-query'
import { ArrowUp, ShieldCheck, Square } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { askWords } from './words'

const MOST_PROMPTS_LISTED = 8
const PROMPT_CHIPS = 3

interface ComposerProps {
  /** On the start screen. */
  isTall?: boolean
  isBusy: boolean
  /** What leaves this computer. */
  privacy: ReactNode
  /** False when the question was not taken, and stays in the box. */
  onAsk(question: string): boolean | Promise<boolean>
  onStop?(): void
}

/** The box for a question. "/" lists the saved prompts. */
export function Composer({ isTall = false, isBusy, privacy, onAsk, onStop }: ComposerProps) {
  const { t } = useT(askWords)
  const menuId = useId()
  const box = useRef<HTMLTextAreaElement>(null)
  const [draft, setDraft] = useState('')
  const [menu, setMenu] = useState({ isClosed: false, index: 0 })
  const prompts = useSavedPrompts()
  const typedName = /^\/(\S*)$/.exec(draft)?.[1]
  const listed =
    typedName === undefined || menu.isClosed ? [] : listPrompts(prompts, typedName).slice(0, MOST_PROMPTS_LISTED)
  const active = listed.at(menu.index % listed.length)

  async function send() {
    const typed = draft.trim()
    if (!typed || isBusy) return
    const command = slashCommand(typed)
    const prompt = command && prompts.find(({ name }) => name.toLocaleLowerCase() === command.name)
    if (await onAsk(prompt ? fillPrompt(prompt, command.input) : typed)) setDraft('')
  }

  /** What the prompt is about comes after its name. */
  function pick({ name }: PromptRecord) {
    setDraft(`/${name} `)
    box.current?.focus()
  }

  function handleKey(event: KeyboardEvent) {
    if (isComposing(event.nativeEvent)) return
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (active && step) setMenu({ ...menu, index: menu.index + step })
    else if (event.key !== 'Enter' || event.shiftKey) return
    else if (active && active.name !== typedName) pick(active)
    else void send()
    event.preventDefault()
  }

  return (
    <div className="flex flex-col gap-2.5">
      <Popover open={active !== undefined} onOpenChange={() => setMenu({ ...menu, isClosed: true })}>
        <PopoverAnchor
          className={cn(
            'flex items-end gap-2 rounded-card bg-raise p-2 ps-4 inset-ring inset-ring-line2 has-[textarea:focus]:inset-ring-[1.5px] has-[textarea:focus]:inset-ring-acctx',
            isTall && 'min-h-26',
          )}
        >
          <textarea
            ref={box}
            data-ask-question
            rows={1}
            dir={draft ? 'auto' : undefined}
            value={draft}
            aria-label={t('txChatField')}
            aria-autocomplete="list"
            aria-controls={active && menuId}
            aria-activedescendant={active && `${menuId}-${active.id}`}
            placeholder={t(isTall ? 'v2AskPlaceholder' : 'v2AskPlaceholderMore')}
            className="field-sizing-content max-h-60 min-w-0 flex-1 resize-none self-start bg-transparent py-1.5 text-read outline-hidden placeholder:text-tx2"
            onKeyDown={handleKey}
            onChange={({ target }) => {
              setMenu({ isClosed: false, index: 0 })
              setDraft(target.value)
            }}
          />
          {isBusy && onStop ? (
            <IconButton variant="ai" label={t('txChatStop')} onClick={onStop}>
              <Square className="size-3 fill-current" />
            </IconButton>
          ) : (
            <IconButton variant="main" label={t('txChatSend')} disabled={!draft.trim() || isBusy} onClick={send}>
              <ArrowUp className="size-4" />
            </IconButton>
          )}
        </PopoverAnchor>
        <PromptMenu id={menuId} prompts={listed} active={active} onPick={pick} />
      </Popover>
      <p className="flex items-start gap-2 text-small text-tx3">
        <ShieldCheck aria-hidden className="mt-0.5 size-4 shrink-0" />
        <span className="text-pretty">{privacy}</span>
      </p>
      {isTall && !draft && prompts.length > 0 && (
        <fieldset aria-label={t('v2AskPrompts')} className="mt-4 flex flex-wrap gap-2">
          {listPrompts(prompts)
            .slice(0, PROMPT_CHIPS)
            .map((prompt) => (
              <Button key={prompt.id} variant="outline" size="sm" onClick={() => pick(prompt)}>
                {prompt.displayName || prompt.name}
              </Button>
            ))}
        </fieldset>
      )}
    </div>
  )
}

interface PromptMenuProps {
  id: string
  prompts: PromptRecord[]
  active: PromptRecord | undefined
  onPick(prompt: PromptRecord): void
}

/** The focus stays in the box, which also takes the keys. */
function PromptMenu({ id, prompts, active, onPick }: PromptMenuProps) {
  const { t } = useT(askWords)
  const keepFocus = (event: { preventDefault(): void }) => event.preventDefault()
  return (
    <PopoverContent
      id={id}
      role="listbox"
      aria-label={t('v2AskPrompts')}
      side="top"
      align="start"
      className="w-(--radix-popper-anchor-width) max-w-110 p-1.5"
      onOpenAutoFocus={keepFocus}
      onCloseAutoFocus={keepFocus}
      onMouseDown={keepFocus}
    >
      {prompts.map((prompt) => (
        <button
          key={prompt.id}
          id={`${id}-${prompt.id}`}
          ref={prompt === active ? (row) => row?.scrollIntoView({ block: 'nearest' }) : undefined}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={prompt === active}
          className={cn(ENTRY_CLASSES, 'w-full text-start hover:bg-hover aria-selected:bg-here')}
          onClick={() => onPick(prompt)}
        >
          <bdi className="min-w-0 flex-1 truncate">{prompt.displayName || prompt.name}</bdi>
          <bdi dir="ltr" className="text-note text-tx2">
            /{prompt.name}
          </bdi>
        </button>
      ))}
    </PopoverContent>
  )
}

/** As this computer last saw them, so that they are there without a connection too. */
function useSavedPrompts(): PromptRecord[] {
  return (
    useQuery({
      queryKey: ['saved-prompts-here', getCurrentUserId()],
      queryFn: async () => (await desktop.promptCache.listCached().catch(logFailure('[Ask] prompts:'))) ?? [],
    }).data ?? []
  )
}
