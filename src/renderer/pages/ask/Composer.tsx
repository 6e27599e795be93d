import { PromptEnabledTextarea } from '@renderer/components/prompts/PromptEnabledTextarea'
import { Button } from '@renderer/components/ui/Button'
import { cn } from '@renderer/components/ui/cn'
import { IconButton } from '@renderer/components/ui/IconButton'
import { listPrompts, useExpandPrompt, usePrompts } from '@renderer/lib/ai/prompts'
import { useT } from '@renderer/lib/i18n'
import { isEnter } from '@renderer/lib/keys'
import { useOneTimeParams } from '@renderer/lib/navigation/use-one-time-params'
import { ArrowUp, ShieldCheck, Square } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react'
import { askWords } from './words'

const PROMPT_CHIPS = 3

interface ComposerProps {
  /** To begin with. */
  question?: string
  /** On the start screen. */
  isTall?: boolean
  /** Nothing was asked before. */
  isFirst?: boolean
  isBusy: boolean
  /** What leaves this computer. */
  privacy: ReactNode
  /** False when the question was not taken, and stays in the box. */
  onAsk(question: string): boolean | Promise<boolean>
  onStop?(): void
}

/** The box for a question. "/" lists the saved prompts. */
export function Composer({
  question = '',
  isTall = false,
  isFirst = isTall,
  isBusy,
  privacy,
  onAsk,
  onStop,
}: ComposerProps) {
  const { t } = useT(askWords)
  const frame = useRef<HTMLDivElement>(null)
  const [draft, setDraft] = useState(question)
  const expand = useExpandPrompt(draft)
  useOneTimeParams({ state: ['isNewChat'] }, () => frame.current?.querySelector('textarea')?.focus())

  async function ask(question: string) {
    setDraft(question)
    if (question.trim() && !isBusy && (await onAsk(question.trim()))) setDraft('')
  }
  function askOnEnter(event: KeyboardEvent) {
    if (event.shiftKey || !isEnter(event.nativeEvent)) return
    event.preventDefault()
    void ask(draft)
  }
  /** What the prompt is about comes after its name. */
  function begin(name: string) {
    setDraft(`/${name} `)
    frame.current?.querySelector('textarea')?.focus()
  }

  return (
    <div className="flex flex-col gap-2.5">
      <div
        ref={frame}
        className={cn(
          'flex items-end gap-2 rounded-card bg-raise p-2 ps-4 inset-ring inset-ring-line2 has-[textarea:focus]:inset-ring-[1.5px] has-[textarea:focus]:inset-ring-acctx',
          isTall && 'min-h-26',
        )}
      >
        <PromptEnabledTextarea
          rows={1}
          dir={draft ? 'auto' : undefined}
          value={draft}
          aria-label={t('txChatField')}
          placeholder={t(isFirst ? 'v2AskPlaceholder' : 'v2AskPlaceholderMore')}
          className="field-sizing-content max-h-60 min-w-0 flex-1 resize-none self-start bg-transparent py-1.5 text-read outline-hidden placeholder:text-tx2"
          onKeyDown={askOnEnter}
          onChange={setDraft}
          onExpandAndSend={(message) => void ask(message)}
        />
        {isBusy && onStop ? (
          <IconButton variant="ai" label={t('txChatStop')} onClick={onStop}>
            <Square className="size-3 fill-current" />
          </IconButton>
        ) : (
          <IconButton
            variant="main"
            label={t('txChatSend')}
            disabled={!draft.trim() || isBusy}
            onClick={() => ask(expand() || draft)}
          >
            <ArrowUp className="size-4" />
          </IconButton>
        )}
      </div>
      <p className="flex items-start gap-2 text-small text-tx3">
        <ShieldCheck aria-hidden className="mt-0.5 size-4 shrink-0" />
        <span className="text-pretty">{privacy}</span>
      </p>
      {isTall && !draft && <PromptChips onPick={begin} />}
    </div>
  )
}

/** The favourite and most used ones. */
function PromptChips({ onPick }: { onPick(name: string): void }) {
  const { t } = useT(askWords)
  const { data = [] } = usePrompts()
  const prompts = listPrompts(data, '', false).slice(0, PROMPT_CHIPS)
  if (prompts.length === 0) return null
  return (
    <fieldset aria-label={t('v2AskPrompts')} className="mt-4 flex flex-wrap gap-2">
      {prompts.map(({ id, name, displayName }) => (
        <Button key={id} variant="outline" size="sm" onClick={() => onPick(name)}>
          {displayName || name}
        </Button>
      ))}
    </fieldset>
  )
}
